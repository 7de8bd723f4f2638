/*
 * Layers sounds on a canvas of stereo frames, then reworks the canvas as a whole. The layers go
 * through add_frames, which cuts them to the canvas and adds to what is there, so they may
 * overlap. Those that need noise draw it from the canvas's one generator, so the order of calls
 * decides which noise they get. The steps for the whole canvas change only what has been added
 * before them, and finish belongs last because it sets the final peak.
 */
#include "editor_synth/voices/effects.h"

#include "editor_synth/reverb.h"

namespace app {

using stage::PcmFrame;

namespace {

// Equals pan_gains(0), which is cos(pi / 4) * 1.414, so it has to follow the factor there.
constexpr float centre = 0.999849f;  // the gain of each channel for a centred sound

}  // namespace

// The squares of both gains add up to about 2 at any pan, so a moving sound stays equally loud. A
// pan of -1 gives 1.414 and 0, and the clamp keeps the far channel from turning negative.
Pair pan_gains(float pan) {
    const float angle = (std::clamp(pan, -1.f, 1.f) + 1) * pi / 4;
    return Pair{std::cos(angle), std::sin(angle)} * 1.414f;
}

// Air that passes by: a band of noise opens and closes, and its echo from the ground comes and goes.
void whoosh_noise(Canvas& canvas, const Whoosh& whoosh) {
    const float end = canvas.time(), spread = whoosh.attack + whoosh.release;
    Filter<Pair> band(1000, whoosh.q), body(1000, 0.7f), rumble(1000, 0.7f), air(6500, 0.7f);
    // A ring of the latest sounds. The longest echo reaches 1.17 * 240 = 281 frames back, well
    // within it.
    std::array<Pair, 1024> past = {};
    size_t frame = 0;
    Pair gains = {};
    const auto cutoff = [&](float t) {
        if (t < whoosh.peak) {
            const float part = std::clamp(std::pow(t / whoosh.peak, 1.6f), 0.f, 1.f);
            return whoosh.start_cutoff * std::pow(whoosh.peak_cutoff / whoosh.start_cutoff, part);
        }
        const float part = std::clamp(std::pow((t - whoosh.peak) / (end - whoosh.peak), 0.7f), 0.f, 1.f);
        return whoosh.peak_cutoff * std::pow(whoosh.end_cutoff / whoosh.peak_cutoff, part);
    };
    // Mixes two neighbours, so a sliding delay doesn't step: 30.25 takes 0.75 of the frame 30 back
    // and 0.25 of the one before. Early on the index wraps below zero, but 1024 divides the range
    // of size_t, so it lands on zeros not yet overwritten.
    const auto echo = [&](float delay, int channel) {
        const float whole = std::trunc(delay), between = delay - whole;
        const size_t at = frame - size_t(whole);
        return past[at % past.size()][channel] * (1 - between) +
               past[(at - 1) % past.size()][channel] * between;
    };
    add_frames(canvas, 0, end, [&](float t) {
        // Frame 0 passes the test too, so the filters and gains are set before their first use.
        if (frame % 16 == 0) {
            const float a = cutoff(t);
            band.tune(a), body.tune(1.7f * a), rumble.tune(0.4f * a);
            const float way = smooth_step((t - whoosh.peak) / spread * 0.6f + 0.5f);
            gains = pan_gains(whoosh.pan_start + (whoosh.pan_end - whoosh.pan_start) * way);
        }
        const float middle = 0.75f * canvas.noise.value(), left = canvas.noise.value(),
                    right = canvas.noise.value();
        const Pair noise = {middle + 0.6f * left, middle + 0.6f * right};
        const float near = t < whoosh.peak ? std::exp((t - whoosh.peak) / whoosh.attack)
                                           : std::exp(-(t - whoosh.peak) / whoosh.release);
        const Pair sound = 2 * body.low(band.band(noise)) + whoosh.rumble * rumble.low(noise) +
                           whoosh.air * near * smooth_step(t / (whoosh.peak / 2)) * air.high(noise);
        // Stored before the echoes are read and without them, so a sound returns once and doesn't
        // build up. The counter moves on only afterwards, as echo counts back from it.
        past[frame % past.size()] = sound;
        const float delay = 30 + 210 * std::min(std::abs(t - whoosh.peak) / spread, 1.f);
        const Pair echoes = {echo(delay, 0), echo(1.17f * delay, 1)};
        ++frame;
        return (sound + 0.55f * echoes) * gains;
    });
}

void tone_glide(Canvas& canvas, const Glide& glide, float offset, float gain) {
    Decay fall(glide.glide_time), decay(glide.decay);
    float phase = 0;
    add_frames(canvas, offset, 7 * glide.decay, [&](float t) {
        const float sine = std::sin(2 * pi * phase);
        // Phase counts turns; dropping the whole ones below keeps it exact enough as a float.
        phase += (glide.end + (glide.start - glide.end) * fall.next()) / rate;
        phase -= std::trunc(phase);
        return both(sine * gain * linear_rise(t, 800) * decay.next() * centre);
    });
}

void noise_hit(Canvas& canvas, const NoiseHit& hit, float offset, float pan, float gain) {
    Filter<> filter(hit.frequency, hit.q);
    Decay decay(hit.decay);
    const Pair gains = pan_gains(pan) * gain;
    add_frames(canvas, offset, 7 * hit.decay, [&](float t) {
        return filter.band(canvas.noise.value()) * linear_rise(t, 4000) * decay.next() * gains;
    });
}

void add_partials(Canvas& canvas, std::initializer_list<Partial> partials, float offset, float pan,
                  float gain) {
    for (const Partial& partial : partials) {
        Sine sine(partial.frequency);
        Decay decay(partial.decay);
        const Pair gains = pan_gains(pan) * partial.amplitude * gain;
        add_frames(canvas, offset, 7 * partial.decay,
                   [&](float t) { return sine.next() * linear_rise(t, 2500) * decay.next() * gains; });
    }
}

// At f = 1000 the second partial is at 1001.5, so the two beat 1.5 times per second. Higher
// partials fade sooner.
void bell_partials(Canvas& canvas, float f, float decay, float offset, float pan, float gain) {
    add_partials(canvas,
                 {{f, 0.6f, decay},
                  {1.0015f * f, 0.16f, 0.9f * decay},  // beats slowly with the first partial
                  {2 * f, 0.22f, 0.5f * decay},
                  {2.76f * f, 0.18f, 0.3f * decay},
                  {5.4f * f, 0.08f, 0.1f * decay}},
                 offset, pan, gain);
}

// A key that is pressed and released.
void key_click(Canvas& canvas, float offset, float gain) {
    const float place = canvas.noise.uniform(), size = 0.85f + 0.33f * canvas.noise.uniform();
    const float pan = 0.7f * place - 0.35f;
    noise_hit(canvas, {3100 * size, 0.9f, 0.0035f}, offset, pan, 1.3f * gain);
    add_partials(canvas,
                 {{240 * size, 0.5f, 0.011f}, {1250 * size, 0.28f, 0.006f}, {2700 * size, 0.14f, 0.004f}},
                 offset, pan, gain);
    const float up = offset + 0.045f + 0.015f * canvas.noise.uniform();
    noise_hit(canvas, {4200 * size, 1.2f, 0.002f}, up, pan, 0.4f * gain);
}

// ---- The whole canvas

void shape_envelope(Canvas& canvas, float peak, float attack, float release) {
    shape_loudness(canvas, [=](float t) {
        // At t = 0 the slope is still exp(-peak / attack), so smooth_step is needed to start from
        // silence.
        const float slope = t < peak ? std::exp((t - peak) / attack) : std::exp(-(t - peak) / release);
        return smooth_step(t / (peak / 2)) * slope;
    });
}

void drive(Canvas& canvas, float amount) {
    for (PcmFrame& frame : canvas.frames)
        frame = {std::tanh(amount * frame.left), std::tanh(amount * frame.right)};
}

void scale(Canvas& canvas, float gain) {
    for (PcmFrame& frame : canvas.frames) frame.left *= gain, frame.right *= gain;
}

void add_room(Canvas& canvas, const Room& room) {
    RoomReverb reverb = reverb_new(room.size, room.decay, room.damping);
    Filter<Pair> clear(120, 0.7f);  // rooms boom
    for (PcmFrame& frame : canvas.frames) {
        const Pair added = room.wet * reverb_process(reverb, clear.high(Pair{frame.left, frame.right}));
        frame.left += added[0];
        frame.right += added[1];
    }
}

void finish(Canvas& canvas, float fade_seconds, float decibels) {
    Frames& frames = canvas.frames;
    const size_t count = frames.size();
    Filter<Pair> rumble(22, 0.7f);
    double left = 0, right = 0;
    for (size_t i = 0; i < count; ++i) {
        // The first and last frames get a gain of 0. The sums are taken after this fade, since it
        // changes the offset.
        const float gain =
            smooth_step(float(count - 1 - i) / (fade_seconds * rate)) * std::min(float(i) / 48, 1.f);
        const Pair sound = rumble.high(Pair{frames[i].left, frames[i].right}) * gain;
        frames[i] = {sound[0], sound[1]};
        left += sound[0];
        right += sound[1];
    }
    // Removes an offset to one side without moving the silent ends.
    float peak = 1e-9f;
    for (size_t i = 0; i < count; ++i) {
        // Zero at both ends and about 1 on average, so subtracting the mean times this curve
        // cancels the mean. Needs at least two frames.
        const double part = 1 - std::cos(2 * std::numbers::pi * double(i) / double(count - 1));
        frames[i].left -= float(left / double(count) * part);
        frames[i].right -= float(right / double(count) * part);
        peak = std::max({peak, std::abs(frames[i].left), std::abs(frames[i].right)});
    }
    // One peak for both channels keeps their balance; -6 decibels puts it at 0.5. In a silent
    // canvas the floor of 1e-9 prevents a division by zero.
    scale(canvas, std::pow(10.f, decibels / 20) / peak);
}

}  // namespace app
