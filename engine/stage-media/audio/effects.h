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

// A ring of past frames.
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
// Flanger, chorus and vibrato: a delay that swings.
struct Swing {
    DelayLine line;
    double step, delay, swing;  // the delay lies between `delay` and `delay + swing` frames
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

// Checks the parameters, in their order.
MediaResult<std::vector<AudioEffect>> build_clip_effects(std::span<const AudioEffectSpec> specs);

// The effects keep their state, so the frames may come in pieces of any size.
void apply_effects(std::span<AudioEffect> effects, std::span<StereoFrame> frames);

// "소리 설정 오류: {}"
std::unexpected<MediaError> sound_error(std::string_view reason);

}  // namespace stage
