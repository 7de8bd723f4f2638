// The sound of a room: eight echoes that feed each other.
#pragma once

#include <array>

#include "editor_synth/signal.h"

namespace app {

struct RoomReverb {
    struct Delay {
        Samples buffer;
        size_t at = 0;
        void advance() { at = at + 1 == buffer.size() ? 0 : at + 1; }
    };
    std::array<Delay, 8> diffusers, lines;  // even ones are left, odd ones right
    std::array<float, 8> gains{}, damped{};
    float damping = 0;
};

// The room falls silent by 60 dB within `decay` seconds; its walls swallow what lies above `damping` Hz.
RoomReverb reverb_new(float size, float decay, float damping);
// Only what the room adds.
Pair reverb_process(RoomReverb& room, Pair in);

}  // namespace app
