// The moments of a frame, added up while its shutter is open. Whoever calls gives each thread rows of its
// own.
#pragma once

#include <cstdint>
#include <span>

namespace app {

struct AccumulationBand {
    std::span<const uint8_t> pixels;  // blue, green, red, alpha
    std::span<float> colour_sums;     // red, green, blue
    std::span<float> alpha_sums;
    std::span<const float, 256> to_linear;  // what a colour byte counts
};
// As many pixels as all lists have room for.
void optics_accumulate_band(const AccumulationBand& band);

void optics_scale_band(std::span<float> colour_sums, std::span<float> alpha_sums, float factor);

}  // namespace app
