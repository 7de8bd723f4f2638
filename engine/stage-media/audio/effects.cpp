/*
 * Turns effect specifications into stateful processors and runs stereo frames through them.
 * Building first checks each parameter against a table indexed by effect kind, then derives filter
 * coefficients, delay lengths and phase steps, so that the work per frame is only arithmetic.
 * Every kind has its own `process` overload, which takes one frame and returns one, and the
 * variant picks the overload. Filter memory, delay lines and phases live in the processors, so
 * frames must arrive in playing order, and separate sounds need separate processors.
 */
#include "stage-media/audio/effects.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "base/message.h"

namespace stage {
namespace {

constexpr double full_turn = 2 * std::numbers::pi;

StereoFrame operator+(StereoFrame a, StereoFrame b) {
    return {a.left + b.left, a.right + b.right};
}
StereoFrame operator-(StereoFrame a, StereoFrame b) {
    return {a.left - b.left, a.right - b.right};
}
StereoFrame operator*(double factor, StereoFrame a) {
    return {factor * a.left, factor * a.right};
}

struct Range {
    double min, max;
};
// The bounds protect the later arithmetic. A frequency up to 23999 stays below half the sample
// rate, so the sine in `make_biquad` stays positive, and a time of at least 0.001 s gives an echo
// line of at least 48 frames, never an empty one.
constexpr Range frequency{1, 23999}, gain{-24, 24}, seconds{0.001, 5}, part{0, 1}, rate{0.1, 10},
    width{0.1, 20}, factor{-4, 4};

// The valid ranges of each effect's parameters. An empty range ends the list.
constexpr Range ranges[][4] = {
    {frequency, gain},         // low shelf
    {frequency, gain},         // high shelf
    {seconds, part},           // echo
    {rate, part},              // flanger
    {rate, part},              // chorus
    {frequency},               // high pass
    {frequency},               // low pass
    {rate, part},              // tremolo
    {rate, part},              // vibrato
    {frequency, width, gain},  // peaking
    {seconds, part},           // reverb
    {factor, factor, factor, factor},
};

// Computes the coefficients of the usual second-order filters. `a` is the square root of the gain.
Biquad make_biquad(AudioEffectKind kind, double hertz, double q, double decibels) {
    // `w` is the angle the wave turns per sample, and a larger `q` makes `alpha` smaller and the
    // affected band narrower.
    double w = full_turn * hertz / sample_rate, cs = std::cos(w), alpha = std::sin(w) / (2 * q);
    // Dividing by 40 instead of 20 gives the square root: 12 dB gives about 2, for a full gain of
    // about 4. At 0 dB it is 1, and the shelves and the peak pass the sound unchanged.
    double a = std::pow(10, decibels / 40), edge = 2 * std::sqrt(a) * alpha;
    // Dividing everything by `a0` here lets `process` leave that coefficient out.
    auto make = [](double b0, double b1, double b2, double a0, double a1, double a2) {
        return Biquad{b0 / a0, b1 / a0, b2 / a0, a1 / a0, a2 / a0};
    };
    switch (kind) {
        case AudioEffectKind::LowShelf:
            return make(a * ((a + 1) - (a - 1) * cs + edge), 2 * a * ((a - 1) - (a + 1) * cs),
                        a * ((a + 1) - (a - 1) * cs - edge), (a + 1) + (a - 1) * cs + edge,
                        -2 * ((a - 1) + (a + 1) * cs), (a + 1) + (a - 1) * cs - edge);
        case AudioEffectKind::HighShelf:
            return make(a * ((a + 1) + (a - 1) * cs + edge), -2 * a * ((a - 1) + (a + 1) * cs),
                        a * ((a + 1) + (a - 1) * cs - edge), (a + 1) - (a - 1) * cs + edge,
                        2 * ((a - 1) - (a + 1) * cs), (a + 1) - (a - 1) * cs - edge);
        case AudioEffectKind::HighPass:
            return make((1 + cs) / 2, -(1 + cs), (1 + cs) / 2, 1 + alpha, -2 * cs, 1 - alpha);
        case AudioEffectKind::LowPass:
            return make((1 - cs) / 2, 1 - cs, (1 - cs) / 2, 1 + alpha, -2 * cs, 1 - alpha);
        // Only `Peaking` gets here from `make_effect`. The numerator multiplies `alpha` by `a` and
        // the denominator divides by it, which gives the gain `a * a` at the centre frequency.
        default:
            return make(1 + alpha * a, -2 * cs, 1 - alpha * a, 1 + alpha / a, -2 * cs, 1 - alpha / a);
    }
}

Reverb make_reverb(double decay, double mix) {
    constexpr size_t lengths[] = {1429, 1559, 1777, 1999};  // no common divisors, so that no tone rings
    Reverb reverb{
        {DelayLine(lengths[0]), DelayLine(lengths[1]), DelayLine(lengths[2]), DelayLine(lengths[3])},
        {},
        {DelayLine(241), DelayLine(83)},
        mix};
    for (size_t i = 0; i < 4; ++i) {
        // A comb multiplies by its feedback once per pass, so longer lines need smaller factors to
        // fade equally fast. With a decay of 1 s, 1429 frames give 0.001^(1429 / 48000), about
        // 0.81. The factor is below 1 for any positive decay, so the tail dies out.
        reverb.feedbacks[i] = std::pow(0.001, double(lengths[i]) / (decay * sample_rate));  // down by 60 dB
    }
    return reverb;
}

AudioEffect make_effect(const AudioEffectSpec& spec) {
    // With this Q the low and high pass have no bump before the cutoff.
    constexpr double flat = std::numbers::sqrt2 / 2;
    // These two are meaningful only for the kinds with a rate and a depth; the other cases read
    // the parameters directly.
    double step = full_turn * spec.p1 / sample_rate, depth = spec.p2;
    switch (spec.kind) {
        case AudioEffectKind::LowShelf:
        case AudioEffectKind::HighShelf:
            return make_biquad(spec.kind, spec.p1, flat, spec.p2);
        case AudioEffectKind::HighPass:
        case AudioEffectKind::LowPass:
            return make_biquad(spec.kind, spec.p1, flat, 0);
        case AudioEffectKind::Peaking:
            return make_biquad(spec.kind, spec.p1, spec.p2, spec.p3);
        case AudioEffectKind::Echo:
            return Echo{DelayLine(size_t(std::round(spec.p1 * sample_rate))), spec.p2};
        case AudioEffectKind::Tremolo:
            return Tremolo{step, depth};
        case AudioEffectKind::Flanger:
            // The delay varies from 1 to 145 frames, about 3 ms. Feedback is at most 0.45, so the
            // repeats die out.
            return Swing{DelayLine(1202), step, 1, 144, 0.45 * depth, 1, 0.7 * depth};
        case AudioEffectKind::Chorus:
            // 960 to 1200 frames are 20 to 25 ms. The interpolation can also read the frame after
            // that, 1201 back, which is why the line holds 1202.
            return Swing{DelayLine(1202), step, 960, 240, 0, 1, 0.5 * depth};
        case AudioEffectKind::Vibrato:
            // At full depth only the delayed sound remains, and its changing delay bends the
            // pitch.
            return Swing{DelayLine(1202), step, 1, 240, 0, 1 - depth, depth};
        case AudioEffectKind::Reverb:
            return make_reverb(spec.p1, spec.p2);
        default:
            return ChannelMatrix{spec.p1, spec.p2, spec.p3, spec.p4};
    }
}

// Returns a value that swings between 0 and 1.
double next_swing(double& phase, double step) {
    double value = 0.5 * std::sin(phase) + 0.5;
    phase += step;
    // One subtraction is enough, because a rate of at most 10 Hz moves the phase by far less than
    // a turn per frame. Wrapping keeps the phase small and so precise in long sounds.
    if (phase >= full_turn) phase -= full_turn;
    return value;
}

StereoFrame process(Biquad& f, StereoFrame x) {
    // `z1` and `z2` carry the sums that later outputs need. `z1` must be updated before `z2`,
    // since it uses the old `z2`.
    StereoFrame y = f.b0 * x + f.z1;
    f.z1 = f.z2 + f.b1 * x - f.a1 * y;
    f.z2 = f.b2 * x - f.a2 * y;
    return y;
}

StereoFrame process(Echo& echo, StereoFrame x) {
    // The slot about to be overwritten holds the oldest frame, exactly one line length back.
    // Storing the input without the echo makes a single repeat.
    StereoFrame past = echo.line.current();
    echo.line.current() = x;
    echo.line.advance();
    return x + echo.mix * past;
}

StereoFrame process(Tremolo& tremolo, StereoFrame x) {
    // The gain moves between `1 - depth` and 1, so it never amplifies.
    return (1 - next_swing(tremolo.phase, tremolo.step) * tremolo.depth) * x;
}

StereoFrame process(Swing& s, StereoFrame x) {
    double delay = s.swing * next_swing(s.phase, s.step) + s.delay, whole = std::floor(delay);
    // Adding `length` first keeps the unsigned subtraction from wrapping below zero. The current
    // slot still holds the oldest frame, so the delay must be at least 1.
    size_t length = s.line.frames.size(), at = (length + s.line.at - size_t(whole)) % length;
    StereoFrame newer = s.line.frames[at], older = s.line.frames[(length + at - 1) % length];
    // A delay of 10.25 takes three quarters of the frame 10 back and one quarter of the frame 11
    // back. Without this, the moving delay would jump by whole frames and crackle.
    StereoFrame past = newer + (delay - whole) * (older - newer);
    s.line.current() = x + s.feedback * past;
    s.line.advance();
    return s.dry * x + s.wet * past;
}

StereoFrame process(Reverb& reverb, StereoFrame x) {
    StereoFrame sum;
    // The four combs run in parallel on the same input, each repeating it at its own interval.
    for (size_t i = 0; i < 4; ++i) {
        StereoFrame past = reverb.combs[i].current();
        reverb.combs[i].current() = x + reverb.feedbacks[i] * past;
        reverb.combs[i].advance();
        sum = sum + past;
    }
    StereoFrame out = 0.25 * sum;
    for (DelayLine& line : reverb.diffusers) {
        StereoFrame in = out;
        // Each diffuser smears the echoes in time while leaving the level of every frequency
        // unchanged. That needs the same factor, 0.5, in both lines, and the line must be read
        // before it is overwritten.
        out = line.current() - 0.5 * in;
        line.current() = in + 0.5 * out;
        line.advance();
    }
    return x + reverb.mix * out;
}

StereoFrame process(ChannelMatrix& m, StereoFrame x) {
    return {m.left_left * x.left + m.left_right * x.right, m.right_left * x.left + m.right_right * x.right};
}

}  // namespace

std::unexpected<MediaError> sound_error(std::string_view reason) {
    return invalid_media(fill("소리 설정 오류: {}", reason));
}

MediaResult<std::vector<AudioEffect>> build_clip_effects(std::span<const AudioEffectSpec> specs) {
    std::vector<AudioEffect> effects;
    for (const AudioEffectSpec& spec : specs) {
        // Larger unknown kinds use the last row, matching the default case in `make_effect`.
        size_t kind = std::min(size_t(spec.kind), std::size(ranges) - 1);
        const double values[] = {spec.p1, spec.p2, spec.p3, spec.p4};
        for (size_t i = 0; i < 4; ++i) {
            auto [min, max] = ranges[kind][i];
            // Unused parameters have the range 0 to 0 and are skipped. Testing for being inside
            // the range, not outside, also rejects NaN.
            if (min == max || (values[i] >= min && values[i] <= max)) continue;
            return sound_error(fill("소리 효과 인자 {}: {}~{} 필요", values[i], min, max));
        }
        effects.push_back(make_effect(spec));
    }
    return effects;
}

void apply_effects(std::span<AudioEffect> effects, std::span<StereoFrame> frames) {
    // Each effect handles the whole span before the next starts, so the order of the list matters
    // and the variant is resolved once per effect, not per frame.
    for (AudioEffect& effect : effects) {
        std::visit(
            [&](auto& processor) {
                for (StereoFrame& frame : frames) frame = process(processor, frame);
            },
            effect);
    }
}

}  // namespace stage
