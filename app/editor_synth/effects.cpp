// Contains a recipe for each effect: its layers, the room around them, and its ending.
#include "editor_synth/effects.h"

#include <cassert>

#include "editor_synth/voices/effects.h"

namespace app {

using namespace stage;

namespace {

constexpr float centre = 0.999849f;

// ---- Air

void whoosh_soft(Canvas& c) {
    whoosh_noise(c, {-0.5f, 0.5f, c.hit, 0.13f, 0.15f, 260, 1300, 320, 0.9f, 0.9f, 0.12f});
    shape_envelope(c, c.hit, 0.13f, 0.15f);
    drive(c, 0.9f);
}

// Adds a tone that rises within `attack` before the hit and fades within `release`.
template <class Pitch>
void passing_tone(Canvas& c, float attack, float release, float gain, Pitch&& pitch) {
    // Both branches of the slope equal 1 at the hit, so the loudness has no jump there. `attack`
    // and `release` are the times in which it changes by a factor of e. The extra smooth_step lets
    // the tone start from silence, as the exponential alone would not begin at zero.
    Swing swing;
    add_frames(c, 0, c.seconds, [&](float t) {
        const float slope = t < c.hit ? std::exp((t - c.hit) / attack) : std::exp(-(t - c.hit) / release);
        return both(std::sin(swing.next(pitch(t))) * slope * smooth_step(t / (c.hit / 2)) * gain * centre);
    });
}

void whoosh_heavy(Canvas& c) {
    whoosh_noise(c, {-0.65f, 0.65f, c.hit, 0.13f, 0.19f, 110, 820, 90, 0.8f, 2, 0.2f});
    shape_envelope(c, c.hit, 0.13f, 0.19f);
    drive(c, 0.9f);
    // The tone comes after the envelope and the first drive, so these shape only the noise, while
    // the second drive works on both. Its pitch climbs from 48 Hz to 95 Hz at the hit, then sinks
    // to 36 Hz within half a second and stays there. Both formulas give 95 at the hit, so the
    // pitch doesn't jump.
    passing_tone(c, 0.12f, 0.2f, 0.55f, [&](float t) {
        return t < c.hit ? 48 * std::pow(1.9791666f, t / c.hit)
                         : 95 * std::pow(0.37894738f, std::min(2 * (t - c.hit), 1.f));
    });
    drive(c, 1.1f);
}

void swish_fast(Canvas& c) {
    whoosh_noise(c, {-0.7f, 0.7f, c.hit, 0.035f, 0.05f, 900, 4600, 1500, 1.3f, 0.25f, 0.5f});
    shape_envelope(c, c.hit, 0.035f, 0.05f);
    drive(c, 0.9f);
}

void whoosh_reverse(Canvas& c) {
    whoosh_noise(c, {0, 0, c.hit, 0.24f, 0.022f, 400, 3400, 1200, 0.8f, 0.8f, 0.7f});
    shape_envelope(c, c.hit, 0.24f, 0.022f);
    drive(c, 0.9f);
    // The squared part keeps the pitch low at first and makes it hurry towards the hit: 90 Hz at
    // the start, about 127 Hz halfway, and 360 Hz at the hit, where the limit of 1 holds it.
    passing_tone(c, 0.2f, 0.015f, 0.3f, [&](float t) {
        const float part = t / c.hit;
        return 90 * std::exp2(2 * std::min(part * part, 1.f));
    });
}

void zoom_in(Canvas& c) {
    whoosh_noise(c, {0, 0, c.hit, 0.11f, 0.045f, 300, 2900, 1500, 1.2f, 0.6f, 0.25f});
    // Both curves end at the hit and then hold: the first goes from 1 to 4, which is two octaves,
    // and the second from 300 to 3000. The envelope follows both layers, so noise and saws swell
    // as one sound.
    saw_stack(
        c, {130.8f, 0.2f}, [&](float t) { return std::exp2(2 * std::min(std::pow(t / c.hit, 1.4f), 1.f)); },
        [&](float t) { return 300 * std::pow(10.f, std::min(t / c.hit, 1.f)); });
    shape_envelope(c, c.hit, 0.11f, 0.045f);
}

void zoom_out(Canvas& c) {
    whoosh_noise(c, {0, 0, c.hit, 0.04f, 0.12f, 1800, 2600, 220, 1.1f, 0.7f, 0.2f});
    // Unlike in zoom_in, these curves run over the whole length instead of ending at the hit. The
    // first falls from 1 to 0.2 and the second from 2800 to 200.
    saw_stack(
        c, {523.3f, 0.2f}, [&](float t) { return std::pow(0.2f, std::min(t / c.seconds, 1.f)); },
        [&](float t) { return 2800 * std::pow(1 / 14.f, std::min(t / c.seconds, 1.f)); });
    shape_envelope(c, c.hit, 0.04f, 0.12f);
}

// ---- Small things

void pop(Canvas& c) {
    tone_glide(c, {1050, 340, 0.014f, 0.028f}, 0.001f, 0.9f);
    tone_glide(c, {2100, 700, 0.01f, 0.012f}, 0.001f, 0.3f);
    noise_hit(c, {2600, 0.7f, 0.0022f}, 0, 0, 0.5f);
}

void pop_soft(Canvas& c) {
    tone_glide(c, {300, 620, 0.03f, 0.032f}, 0.001f, 0.9f);
    tone_glide(c, {900, 1240, 0.03f, 0.012f}, 0.001f, 0.25f);
}

void bubble(Canvas& c) {
    struct Bloop {
        float start, frequency, gain, pan;
    };
    constexpr Bloop bloops[] = {{0.001f, 420, 0.9f, -0.15f},
                                {0.085f, 620, 0.6f, 0.3f},
                                {0.15f, 520, 0.45f, -0.35f},
                                {0.205f, 860, 0.35f, 0.2f}};
    for (const Bloop& bloop : bloops) {
        // Each bloop needs its own phase and decay, or it would continue where the last one
        // stopped.
        Swing swing;
        Decay decay(0.026);
        const Pair gains = pan_gains(bloop.pan) * bloop.gain;
        // The time counts from the start of the bloop, and the pitch rises with it: the first one
        // begins at 420 Hz and reaches 1050 Hz after 0.1 s. The short linear rise avoids a click
        // at the start.
        add_frames(c, bloop.start, 0.2f, [&](float t) {
            return std::sin(swing.next(bloop.frequency * (1 + 15 * t))) * linear_rise(t, 700) * decay.next() *
                   gains;
        });
    }
}

void click(Canvas& c) {
    noise_hit(c, {3300, 1, 0.0022f}, 0.0005f, 0, 1);
    add_partials(c, {{330, 0.5f, 0.009f}, {1750, 0.4f, 0.005f}, {4100, 0.22f, 0.003f}}, 0.0005f, 0, 1);
    noise_hit(c, {4400, 1.2f, 0.0016f}, 0.078f, 0.1f, 0.5f);
    add_partials(c, {{520, 0.3f, 0.006f}, {2350, 0.4f, 0.004f}}, 0.078f, 0.1f, 0.4f);
}

void tick(Canvas& c) {
    noise_hit(c, {5200, 1.4f, 0.0012f}, 0.0005f, 0, 0.5f);
    add_partials(c, {{1480, 0.7f, 0.007f}, {3150, 0.45f, 0.004f}, {5600, 0.2f, 0.002f}}, 0.0005f, 0, 0.8f);
}

void typing(Canvas& c) {
    // Keys follow each other after 65 to 125 ms, plus 70 ms in about one of five cases. The first
    // key has a fixed strength, the others vary between 0.6 and 0.9. The loop stops 0.3 s before
    // the end, so the last key starts at least 80 ms before the final, stronger one.
    for (float t = 0.001f; t < c.seconds - 0.3f;) {
        key_click(c, t, t < 0.01f ? 0.95f : 0.6f + 0.3f * c.noise.uniform());
        t += 0.065f + 0.06f * c.noise.uniform();
        // uniform() can round up to exactly 1, which would give 5 here; the remainder turns that
        // into 0.
        if (int(5 * c.noise.uniform()) % 5 == 0) t += 0.07f;  // a pause for thought
    }
    const float enter = c.seconds - 0.22f;
    key_click(c, enter, 1);
    add_partials(c, {{150, 0.7f, 0.02f}}, enter, 0.2f, 0.5f);
}

void shutter(Canvas& c) {
    noise_hit(c, {2700, 0.7f, 0.006f}, 0.0005f, -0.1f, 1.2f);
    add_partials(c, {{310, 0.5f, 0.014f}, {1430, 0.35f, 0.008f}, {3650, 0.2f, 0.005f}}, 0.0005f, -0.1f, 0.8f);
    Filter<> curtain(1900, 1.2f);  // the shutter's curtain moves between the two clicks
    curtain.g = 0.125f;
    // This is derived from `g`, so it must be set after it. `k` stays as the constructor left it.
    curtain.a = 1 / (1 + curtain.g * (curtain.g + curtain.k));
    // The noise fades in over 20 ms and out over the last 30 ms. It ends at 0.087 s, just before
    // the second click at 0.088 s.
    add_frames(c, 0.012f, 0.075f, [&](float t) {
        return both(curtain(c.noise.value()).band * 0.8333f * 0.35f * centre * smooth_step(t / 0.02f) *
                    smooth_step((0.075f - t) / 0.03f));
    });
    noise_hit(c, {2100, 0.7f, 0.009f}, 0.088f, 0.1f, 1);
    add_partials(c, {{220, 0.6f, 0.018f}, {980, 0.35f, 0.01f}, {2900, 0.2f, 0.006f}}, 0.088f, 0.1f, 0.8f);
}

// ---- Broken things

float glitch_source(Canvas& c, int kind, float tau, float frequency, float phase) {
    if (kind == 1) return (phase < 0.3f ? 1 : -0.45f) + 0.5f * std::sin(2 * pi * 7 * phase);
    if (kind == 2) return std::sin((1 - std::exp(-45 * tau)) * 376.99112f * frequency / 120);
    return kind == 0 ? c.noise.value() : 0;
}

// Returns the time at which the next piece begins.
float glitch_piece(Canvas& c, int kind, float start, float end) {
    // A piece may run at most 10 ms past `end`. As `start` is before `end`, the length stays above
    // zero, and the caller's loop makes progress with each piece.
    const float length = std::min(0.014f + 0.046f * c.noise.uniform(), end - start + 0.01f);
    const Pair gains = pan_gains(-0.7f + 1.4f * c.noise.uniform());
    const float frequency = 70 + 190 * c.noise.uniform();
    const int hold = 5 + int(17 * c.noise.uniform());
    // About one piece in three repeats its first 6 to 13 ms over and over. For the others, 1 s is
    // longer than any piece, so the fmod below changes nothing.
    const float stutter = int(3 * c.noise.uniform()) == 0 ? 0.006f + 0.007f * c.noise.uniform() : 1;
    constexpr float loudness[] = {0.55f, 0.5f, 0.6f, 0};
    float phase = 0, held = 0;
    int frame = 0;
    add_frames(c, start, length, [&](float t) {
        // The phase advances with each frame and ignores the stutter, so a repeated pulse doesn't
        // restart its cycle, while a chirp, which depends on `tau`, does.
        phase += frequency / rate;
        phase -= std::trunc(phase);
        const float tau = std::fmod(t, stutter), sound = glitch_source(c, kind, tau, frequency, phase);
        // Keeps one value for `hold` frames and rounds it to sixths, which makes the sound coarse
        // in time and in level: 0.4 becomes 2/6, or about 0.33.
        if (frame++ % hold == 0) held = std::round(6 * sound) / 6;
        // The clamp ramps up within 1/1600 s at the start of the piece and of each repetition, and
        // down at the end of the piece.
        return held * loudness[kind] * std::clamp(1600 * std::min(tau, length - t), 0.f, 1.f) * gains;
    });
    return start + length;
}

void glitch(Canvas& c) {
    const float end = c.seconds - 0.1f;
    int kind = 1;
    for (float t = 0.002f; t < end;) {
        t = glitch_piece(c, kind, t, end);
        const float next = c.noise.uniform();
        // The remainders matter when uniform() returns exactly 1. Without them, kind 4 would read
        // past the end of `loudness`, and a silent piece could follow another.
        kind = kind == 3 ? int(3 * next) % 3 : int(4 * next) % 4;  // never two silent pieces in a row
    }
    // The names are those of the limits: `high` cuts what is above 8500 Hz and `low` what is below
    // 110 Hz. Both carry their state from frame to frame, so they must run once, in order, over
    // the finished pieces.
    Filter<Pair> high(8500, 0.6f), low(110, 0.7f);
    for (PcmFrame& frame : c.frames) {
        const Pair sound = low.high(high.low(Pair{frame.left, frame.right}));
        frame = {sound[0], sound[1]};
    }
}

void tape_stop(Canvas& c) {
    const float stop = 0.93f * c.seconds;
    // The speed falls from 1 to 0 at 93% of the length; halfway there it is 0.42. The limit at 0
    // is needed because the power of a negative number with this exponent is not a number.
    const auto speed = [&](float t) { return std::pow(std::max(1 - t / stop, 0.f), 1.25f); };
    int number = 0;
    for (float frequency : {110.f, 220.f, 261.6f, 329.6f, 493.9f}) {
        saw_stack(c, {frequency, 0.2f, number++}, speed,
                  [&](float t) { return 60 + 4200 * std::pow(speed(t), 1.3f); });
    }
    Filter<> hiss(2500, 0.8f);
    add_frames(c, 0, c.seconds,
               [&](float t) { return both(hiss.band(c.noise.value()) * 0.05f * centre * speed(t)); });
    // The loudness follows the speed with a small exponent, so it lasts longer than the pitch: at
    // a speed of 0.42 the gain is still 0.74. After the stop it is 0. The first 4 ms fade in.
    for (size_t i = 0; i < c.frames.size(); ++i) {
        const float gain =
            std::pow(speed(float(i) / rate), 0.35f) * std::min(float(i) / (rate * 0.004f), 1.f);
        c.frames[i].left *= gain;
        c.frames[i].right *= gain;
    }
    drive(c, 1.2f);
}

// ---- Heavy things

void sub_bass(Canvas& c) {
    tone_glide(c, {105, 43, 0.11f, 0.42f}, 0.002f, 1);
    noise_hit(c, {900, 0.7f, 0.012f}, 0.002f, 0, 0.12f);
    drive(c, 2.2f);
}

void impact(Canvas& c) {
    tone_glide(c, {190, 47, 0.03f, 0.26f}, 0.001f, 1);
    tone_glide(c, {520, 130, 0.02f, 0.08f}, 0.001f, 0.35f);
    noise_hit(c, {2300, 0.5f, 0.011f}, 0, 0, 1.5f);
    noise_hit(c, {480, 0.6f, 0.07f}, 0.002f, -0.4f, 0.9f);
    noise_hit(c, {760, 0.6f, 0.06f}, 0.004f, 0.4f, 0.8f);
    add_partials(c, {{411, 1, 0.22f}, {673, 0.7f, 0.16f}, {1187, 0.5f, 0.09f}}, 0.001f, 0.2f, 0.1f);
    drive(c, 1.5f);
}

void boom_cinematic(Canvas& c) {
    tone_glide(c, {125, 36, 0.09f, 0.6f}, 0.001f, 1);
    tone_glide(c, {310, 72, 0.04f, 0.12f}, 0.001f, 0.5f);
    noise_hit(c, {1300, 0.5f, 0.016f}, 0, 0, 0.9f);
    // Each side has its own filter and decay and draws further numbers from the shared noise. The
    // two rumbles therefore differ, which makes the sound wide.
    for (float pan : {-0.8f, 0.8f}) {
        Filter<> rumble(790, 0.6f);
        Decay decay(0.55);
        const Pair gains = pan_gains(pan) * 0.8f;
        int frame = 0;
        add_frames(c, 0.003f, c.seconds, [&](float t) {
            // Retuning every 32 frames is enough for such a slow fall and saves work. It goes from
            // 790 Hz, the value given to the constructor, to about 185 Hz after half a second.
            if (frame++ % 32 == 0) rumble.tune(90 + 700 * std::exp(-4 * t));
            return rumble.low(c.noise.value()) * decay.next() * gains;
        });
    }
    drive(c, 1.6f);
}

// ---- Tension

// A swell that trembles faster and faster, and becomes steady when it arrives.
float riser_level(float t, float hit) {
    // Both formulas give 1 at the hit if it comes at least 0.2 s after the start, so the swell
    // passes into the quick fade without a jump.
    if (t > hit) return std::exp(-(t - hit) / 0.018f);
    const float x = t / hit;
    // The rate is the derivative of the term in brackets, 5 + 9 * t / hit, so it grows from 5 to
    // 14 times a second. The factor with the sixth power removes the trembling near the hit: its
    // depth is still about 28% halfway, but 0 on arrival.
    const float tremble = 0.5f - 0.5f * std::cos(2 * pi * (5 * t + 4.5f * t * t / hit));
    return (1 - 0.28f * (1 - std::pow(x, 6.f)) * tremble) *
           (0.55f * std::pow(x, 1.7f) + 0.45f * std::exp((t - hit) / 0.1f)) * smooth_step(t / 0.2f);
}

void riser(Canvas& c) {
    whoosh_noise(c, {0, 0, c.hit, c.hit, 0.05f, 280, 5200, 3000, 1.5f, 0.3f, 0.5f});
    // Scales what is on the canvas so far, which is only the noise. After the loop, it would lower
    // the saws too.
    scale(c, 0.8f);
    int number = 0;
    for (float frequency : {110.f, 164.8f}) {
        saw_stack(
            c, {frequency, 0.16f, number++},
            [&](float t) { return std::exp2(2 * std::pow(std::min(t / c.hit, 1.f), 1.5f)); },
            [&](float t) { return 250 * std::pow(20.f, std::min(t / c.hit, 1.f)); });
    }
    shape_loudness(c, [&](float t) { return riser_level(t, c.hit); });
}

void downlifter(Canvas& c) {
    whoosh_noise(c, {0, 0, c.hit, 0.02f, 0.5f, 5000, 5000, 130, 1.1f, 0.8f, 0.3f});
    int number = 0;
    for (float frequency : {220.f, 329.6f}) {
        // These curves use fixed times, not the length of the effect: the first falls to 0.2
        // within 1.4 s, the second from 3800 to 120 within 1.3 s.
        saw_stack(
            c, {frequency, 0.14f, number++}, [](float t) { return std::pow(0.2f, std::min(t / 1.4f, 1.f)); },
            [](float t) { return 3800 * std::pow(3 / 95.f, std::min(t / 1.3f, 1.f)); });
    }
    shape_loudness(c, [](float t) { return std::min(t / 0.01f, 1.f) * std::exp(-2 * t); });
}

// ---- Bells

void shimmer(Canvas& c) {
    constexpr int scale[] = {0, 2, 4, 7, 9};
    const auto frequency = [&](int degree) {
        // Every five degrees add an octave to this pentatonic scale. Degree 0 is 440 Hz raised by
        // 15 semitones, about 1046.5 Hz; degree 7 is raised by 4 + 12 + 15 and gives about 2637
        // Hz.
        return 440 * std::exp2(float(scale[degree % 5] + 12 * (degree / 5) + 15) / 12);
    };
    bell_partials(c, frequency(int(4 * c.noise.uniform())), 0.26f, 0.001f, 0, 0.9f);
    // Half of `j` is added to a random degree, so the notes climb while they jump about. They lie
    // 52 ms apart and move by at most 16 ms, so they can't change places. Each random number is
    // drawn in its own statement, which fixes their order; C++ doesn't fix it among the arguments
    // of a call.
    for (int j = 1; j < 16; ++j) {
        const int degree = int(4 * c.noise.uniform()) + j / 2;
        const float offset = 0.052f * float(j) + 0.001f + (0.032f * c.noise.uniform() - 0.016f);
        const float pan = 1.6f * c.noise.uniform() - 0.8f;
        bell_partials(c, frequency(degree), 0.26f, offset, pan, 0.62f - 0.027f * float(j));
    }
    // Two separate layers of noise, one mostly left and one mostly right. Each swells up to 0.45 s
    // and then fades more slowly.
    for (const Pair gains : {Pair{1.40964f, 0.110941f}, Pair{0.110941f, 1.40964f}}) {
        Filter<> glitter(7500, 0.8f);
        add_frames(c, 0, c.seconds, [&](float t) {
            const float slope = t < 0.45f ? std::exp((t - 0.45f) / 0.2f) : std::exp(-(t - 0.45f) / 0.3f);
            return glitter.high(c.noise.value()) * 0.05f * slope * smooth_step(t / 0.225f) * gains;
        });
    }
}

void ding(Canvas& c) {
    bell_partials(c, 1318.5f, 0.42f, 0.001f, 0, 1);
    bell_partials(c, 2637, 0.2f, 0.001f, 0.15f, 0.18f);
    noise_hit(c, {4800, 0.8f, 0.002f}, 0, 0, 0.25f);
}

void success(Canvas& c) {
    struct Step {
        float frequency, decay, offset, pan;
    };
    // The notes start 85 ms apart and move from left to right. The last one rings more than twice
    // as long.
    for (const Step& note : {Step{783.991f, 0.14f, 0.001f, -0.25f},
                             {1046.5f, 0.14f, 0.086f, 0},
                             {1318.51f, 0.32f, 0.171f, 0.25f}}) {
        const float f = note.frequency;
        bell_partials(c, f, note.decay, note.offset, note.pan, 0.7f);
        add_partials(c, {{f / 2, 0.8f, 0.12f}, {1.965f * f, 0.25f, 0.03f}}, note.offset, note.pan, 0.45f);
    }
}

void error(Canvas& c) {
    struct Tone {
        float start, frequency, length;
    };
    for (const Tone& tone : {Tone{0.001f, 233.1f, 0.1f}, {0.15f, 174.6f, 0.17f}}) {
        // Three square waves form each tone: the second is slightly sharp, so it beats slowly
        // against the first, at about 1.6 Hz for 233.1 Hz, and the third lies an octave below.
        for (const auto& [factor, pan] : {std::pair{1.f, -0.2f}, {1.00698f, 0.2f}, {0.5f, 0.f}}) {
            Filter<> filter(900, 1.1f);
            const Pair gains = pan_gains(pan) * 0.4f;
            const float step = tone.frequency * factor / rate;
            float phase = 0;
            add_frames(c, tone.start, tone.length + 0.12f, [&](float t) {
                // `half` is the phase counted from the falling edge at 0.5, so 0.52 becomes 0.02.
                // Both edges can then be softened by the same function, with opposite signs
                // because they jump in opposite directions.
                const float half = phase < 0.5f ? phase + 0.5f : phase - 0.5f;
                const float square =
                    (phase < 0.5f ? 1 : -1) + soften_step(phase, step) - soften_step(half, step);
                phase += step;
                phase -= std::trunc(phase);
                // The fade begins at `tone.length` and reaches zero 0.1 s later. The first tone is
                // therefore still fading when the second begins at 0.15 s.
                return filter.low(square) * linear_rise(t, 250) *
                       smooth_step((tone.length + 0.1f - t) / 0.1f) * (1 - 1.5f * t) * gains;
            });
        }
    }
    drive(c, 1.6f);
}

// ---- All together

struct Recipe {
    std::string_view id;
    void (*draw)(Canvas&);
    Room room;  // without a size, there is none
    float fade, decibels;
};
// The order must be that of `one_shots`, because recipes are found by position.
constexpr Recipe recipes[] = {
    {"whoosh-soft", whoosh_soft, {0.6f, 0.5f, 3000, 0.1f}, 0.25f, -5},
    {"whoosh-heavy", whoosh_heavy, {0.9f, 0.9f, 2200, 0.12f}, 0.35f, -2},
    {"swish-fast", swish_fast, {0.3f, 0.25f, 6000, 0.1f}, 0.12f, -5},
    {"whoosh-reverse", whoosh_reverse, {0.4f, 0.3f, 4000, 0.06f}, 0.08f, -4},
    {"pop", pop, {0.22f, 0.16f, 5000, 0.14f}, 0.08f, -3},
    {"pop-soft", pop_soft, {0.25f, 0.2f, 3500, 0.14f}, 0.08f, -5},
    {"bubble", bubble, {0.35f, 0.3f, 5000, 0.2f}, 0.08f, -4},
    {"click", click, {0.15f, 0.1f, 6000, 0.1f}, 0.08f, -5},
    {"tick", tick, {0.15f, 0.08f, 6000, 0.08f}, 0.03f, -6},
    {"typing", typing, {0.2f, 0.15f, 5000, 0.12f}, 0.08f, -5},
    {"glitch", glitch, {0.25f, 0.2f, 5000, 0.1f}, 0.08f, -5},
    {"glitch-short", glitch, {0.25f, 0.2f, 5000, 0.1f}, 0.08f, -5},
    {"sub-bass", sub_bass, {}, 0.6f, -2},
    {"impact", impact, {0.9f, 1.3f, 2600, 0.22f}, 0.7f, -1.5f},
    {"boom-cinematic", boom_cinematic, {1.3f, 3, 1500, 0.25f}, 1.5f, -1.5f},
    {"riser", riser, {0.7f, 0.5f, 5000, 0.06f}, 0.08f, -3},
    {"riser-short", riser, {0.7f, 0.5f, 5000, 0.06f}, 0.08f, -3},
    {"downlifter", downlifter, {1.1f, 1.8f, 3000, 0.14f}, 0.8f, -6},
    {"shimmer", shimmer, {1, 1.9f, 7000, 0.22f}, 0.9f, -8},
    {"ding", ding, {0.8f, 1.2f, 6000, 0.1f}, 0.8f, -6},
    {"success", success, {0.7f, 0.9f, 6000, 0.12f}, 0.5f, -4},
    {"error", error, {0.3f, 0.2f, 3000, 0.12f}, 0.08f, -8},
    {"shutter", shutter, {0.3f, 0.28f, 5000, 0.14f}, 0.15f, -4},
    {"zoom-in", zoom_in, {0.5f, 0.4f, 4000, 0.08f}, 0.18f, -4},
    {"zoom-out", zoom_out, {0.5f, 0.4f, 4000, 0.08f}, 0.18f, -4},
    {"tape-stop", tape_stop, {}, 0.08f, -8},
};
// Catches a missing or surplus recipe when compiling. A wrong order is noticed only by the
// assertion in render_one_shot.
static_assert(std::size(recipes) == std::tuple_size_v<decltype(one_shots)>);

}  // namespace

Frames render_one_shot(std::string_view id) {
    const OneShotSpec* spec = find_one_shot(id);
    if (!spec) return {};
    // The position also seeds the noise, so moving an effect within the list changes its samples.
    const size_t number = size_t(spec - one_shots.data());
    const Recipe& recipe = recipes[number];
    assert(recipe.id == id);
    Canvas canvas = {.frames = Frames(size_t(std::round(spec->seconds * sample_rate))),
                     .noise = {noise_seed(uint32_t(number), 0x3DE84F95)},
                     .seconds = float(spec->seconds),
                     .hit = float(spec->hit)};
    recipe.draw(canvas);
    // The room comes before finish, so that the final fade and level include its echo.
    if (recipe.room.size > 0) add_room(canvas, recipe.room);
    finish(canvas, recipe.fade, recipe.decibels);
    // A member of a local variable isn't moved automatically, so without std::move all frames
    // would be copied.
    return std::move(canvas.frames);
}

}  // namespace app
