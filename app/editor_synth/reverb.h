// Simulates a room by eight echoes that feed each other.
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
    std::array<Delay, 8> diffusers, lines;  // even ones are on the left, odd ones on the right
    std::array<float, 8> gains{}, damped{};
    float damping = 0;
};

// The sound fades by 60 dB within `decay` seconds. Frequencies above `damping` Hz are absorbed.
RoomReverb reverb_new(float size, float decay, float damping);
// Returns only the sound that the room adds.
Pair reverb_process(RoomReverb& room, Pair in);

}  // namespace app
