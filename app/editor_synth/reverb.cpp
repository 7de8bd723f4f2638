/*
 * A feedback delay network. Each side passes through four all-pass diffusers, which smear it in
 * time, and then feeds four of eight delay lines, whose damped outputs are mixed back into all of
 * them. Call reverb_process once per frame, in order, since the room holds all the state.
 */
#include "editor_synth/reverb.h"

namespace app {

RoomReverb reverb_new(float size, float decay, float damping) {
    // These lengths have no common factors, so the echoes never coincide.
    constexpr std::array<float, 8> lines = {1433, 1601, 1867, 2053, 2251, 2399, 2617, 2797};
    constexpr std::array<float, 8> diffusers = {142, 151, 379, 397, 107, 113, 277, 263};
    RoomReverb room;
    for (size_t i = 0; i < 8; ++i) {
        // At least 8 samples, so that a size of 0 doesn't leave an empty buffer.
        const float length = std::max(size * lines[i], 8.f);
        room.lines[i].buffer.resize(size_t(length));
        // Each pass loses its share of the 60 dB: 1433 samples with a decay of 1 s give 10^(-3 *
        // 1433 / 48000), about 0.81.
        room.gains[i] = std::pow(10.f, -3 * length / (decay * rate));
        room.diffusers[i].buffer.resize(size_t(std::max(size, 0.3f) * diffusers[i]));
    }
    room.damping = 1 - std::exp(-2 * pi * damping / rate);
    return room;
}

Pair reverb_process(RoomReverb& room, Pair in) {
    float sides[2] = {in[0], in[1]}, out[2] = {};
#pragma GCC unroll 8
    for (size_t i = 0; i < 8; ++i) {
        RoomReverb::Delay& delay = room.diffusers[i];
        const float late = delay.buffer[delay.at], kept = sides[i % 2] + 0.6f * late;
        delay.buffer[delay.at] = kept;
        sides[i % 2] = late - 0.6f * kept;
        delay.advance();
    }
    float sum = 0;
#pragma GCC unroll 8
    for (size_t i = 0; i < 8; ++i) {
        const RoomReverb::Delay& line = room.lines[i];
        // The tiny constant prevents subnormal numbers during silence, which processors handle slowly.
        float& sound = room.damped[i];
        sound = sound + room.damping * (line.buffer[line.at] * room.gains[i] - sound) + 1e-20f;
        sum += sound;
        out[i % 2] += i & 2 ? -sound : sound;
    }
#pragma GCC unroll 8
    for (size_t i = 0; i < 8; ++i) {
        RoomReverb::Delay& line = room.lines[i];
        // Subtracting a quarter of the sum of eight lines keeps their total energy, so only the
        // gains and the damping make the sound fade. It needs the complete sum, hence the separate
        // loop.
        line.buffer[line.at] = room.damped[i] - 0.25f * sum + 0.5f * sides[i % 2];
        line.advance();
    }
    return Pair{out[0], out[1]};
}

}  // namespace app
