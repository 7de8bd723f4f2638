// The building blocks of effects. Each voice adds its sound to a canvas, which is as long as the effect.
#pragma once

#include <initializer_list>
#include <span>

#include "editor_synth/signal.h"

namespace app {

struct Canvas {
    Frames frames;
    NoiseGenerator noise;  // all voices use it in turn
    float seconds, hit;

    float time() const { return float(frames.size()) / rate; }
};

// Converts a pan from -1 to 1 into the gains of both channels.
Pair pan_gains(float pan);

// Calls `sound(t)` for each frame, from `offset` on for `seconds`, and adds the pair of samples that it
// returns.
template <class Sound>
void add_frames(Canvas& canvas, float offset, float seconds, Sound&& sound) {
    const size_t begin = size_t(offset * rate);
    if (begin >= canvas.frames.size()) return;
    const size_t count = std::min(canvas.frames.size() - begin, size_t(seconds * rate));
    for (size_t i = 0; i < count; ++i) {
        const Pair pair = sound(float(i) / rate);
        canvas.frames[begin + i].left += pair[0];
        canvas.frames[begin + i].right += pair[1];
    }
}

struct Whoosh {
    float pan_start, pan_end, peak, attack, release;  // seconds
    float start_cutoff, peak_cutoff, end_cutoff, q, rumble, air;
};
void whoosh_noise(Canvas& canvas, const Whoosh& whoosh);

struct Glide {
    float start, end, glide_time, decay;
};
void tone_glide(Canvas& canvas, const Glide& glide, float offset, float gain);

struct NoiseHit {
    float frequency, q, decay;
};
void noise_hit(Canvas& canvas, const NoiseHit& hit, float offset, float pan, float gain);

struct Partial {
    float frequency, amplitude, decay;
};
void add_partials(Canvas& canvas, std::initializer_list<Partial> partials, float offset, float pan,
                  float gain);
// Adds five partials, like those of a small bell that rings for `decay` seconds.
void bell_partials(Canvas& canvas, float frequency, float decay, float offset, float pan, float gain);
void key_click(Canvas& canvas, float offset, float gain);

// Several saw waves that slide together. Both curves are functions of the time.
struct SawStack {
    float frequency, gain;
    int number = 0;  // the number within a set, so that each starts differently
};
template <class Pitch, class Cutoff>
void saw_stack(Canvas& canvas, const SawStack& stack, Pitch&& pitch, Cutoff&& cutoff) {
    struct Voice {
        float frequency;
        Saw saw;
        Pair gain;
    };
    Voice voices[4];
    for (int i = 0; i < 4; ++i) {
        const float phase = 0.137f * float(i + 4 * stack.number), place = float(i) - 1.5f;
        voices[i] = {stack.frequency * (1 + 0.004f * place),
                     {phase - std::trunc(phase)},
                     pan_gains(place / 2) * stack.gain};
    }
    Filter<Pair> filter(1000, 0.9f);
    float factor = 1;
    size_t frame = 0;
    add_frames(canvas, 0, 60, [&](float t) {
        if (frame++ % 16 == 0) {
            factor = pitch(t);
            filter.tune(cutoff(t));
        }
        Pair sum = {};
        for (Voice& voice : voices) sum += voice.saw.next(voice.frequency * factor / rate) * voice.gain;
        return filter.low(sum);
    });
}

// ---- The whole canvas

// Changes the sound's volume to `level(t)`, whatever it was before.
template <class Level>
void shape_loudness(Canvas& canvas, Level&& level) {
    Frames& frames = canvas.frames;
    Samples energies;
    float state = 0;
    const size_t first = std::min<size_t>(frames.size(), 1000);
    for (const stage::PcmFrame& frame : frames) {
        energies.push_back(frame.left * frame.left + frame.right * frame.right);
        if (energies.size() <= first) state += energies.back() / float(first);
    }
    const auto smooth = [&](float& energy) { energy = state += 0.0017346144f * (energy - state); };
    for (size_t i = 0; i < energies.size(); ++i) smooth(energies[i]);
    for (size_t i = energies.size(); i-- > 0;) smooth(energies[i]);
    for (size_t i = 0; i < frames.size(); ++i) {
        const float gain = level(float(i) / rate) / std::sqrt(energies[i] + 1e-7f);
        frames[i].left *= gain;
        frames[i].right *= gain;
    }
}
// Rises to the peak and then fades.
void shape_envelope(Canvas& canvas, float peak, float attack, float release);

// Adds soft saturation.
void drive(Canvas& canvas, float amount);
void scale(Canvas& canvas, float gain);

struct Room {
    float size, decay, damping, wet;
};
void add_room(Canvas& canvas, const Room& room);

// Fades both ends, removes inaudible frequencies, and sets the level of the loudest sample.
void finish(Canvas& canvas, float fade_seconds, float decibels);

}  // namespace app
