// Adds up the pictures taken while a frame's shutter is open. Threads may share the work if each gets its own
// rows.
#pragma once

#include <cstdint>
#include <span>

namespace app {

struct AccumulationBand {
    std::span<const uint8_t> pixels;  // blue, green, red, alpha
    std::span<float> colour_sums;     // red, green, blue
    std::span<float> alpha_sums;
    std::span<const float, 256> to_linear;  // the linear light of each byte value
};
// The lists must have room for the same number of pixels.
void optics_accumulate_band(const AccumulationBand& band);

void optics_scale_band(std::span<float> colour_sums, std::span<float> alpha_sums, float factor);

}  // namespace app
