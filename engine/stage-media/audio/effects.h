// Sound effects on stereo frames at 48 kHz.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <variant>
#include <vector>

#include "stage-media/audio/clip.h"
#include "stage-media/error.h"

namespace stage {

struct StereoFrame {
    double left = 0, right = 0;
};

// A ring buffer of past frames.
struct DelayLine {
    std::vector<StereoFrame> frames;
    size_t at = 0;
    explicit DelayLine(size_t length) : frames(length) {}
    StereoFrame& current() { return frames[at]; }
    void advance() { at = at + 1 == frames.size() ? 0 : at + 1; }
};

struct Biquad {
    double b0, b1, b2, a1, a2;
    StereoFrame z1 = {}, z2 = {};
};
struct Echo {
    DelayLine line;
    double mix;
};
struct Tremolo {
    double step, depth, phase = 0;
};
// Flanger, chorus and vibrato, which all use a delay that varies.
struct Swing {
    DelayLine line;
    double step, delay, swing;  // the delay varies between `delay` and `delay + swing` frames
    double feedback, dry, wet, phase = 0;
};
struct Reverb {
    std::array<DelayLine, 4> combs;
    std::array<double, 4> feedbacks;
    std::array<DelayLine, 2> diffusers;
    double mix;
};
struct ChannelMatrix {
    double left_left, left_right, right_left, right_right;
};
using AudioEffect = std::variant<Biquad, Echo, Tremolo, Swing, Reverb, ChannelMatrix>;

// Checks the parameters in order, and reports the first invalid one.
MediaResult<std::vector<AudioEffect>> build_clip_effects(std::span<const AudioEffectSpec> specs);

// The effects keep their state between calls, so the sound may come in pieces of any size.
void apply_effects(std::span<AudioEffect> effects, std::span<StereoFrame> frames);

// Returns "소리 설정 오류: {}".
std::unexpected<MediaError> sound_error(std::string_view reason);

}  // namespace stage
