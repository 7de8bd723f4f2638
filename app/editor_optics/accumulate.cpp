/*
 * Adds the linear light of captured bytes to running sums, which the second function can then turn
 * into a mean.
 */
#include "editor_optics/accumulate.h"

#include <algorithm>

namespace app {

void optics_accumulate_band(const AccumulationBand& band) {
    // The shortest list decides, in whole pixels: 7 colour sums have room for 2.
    const size_t count =
        std::min({band.alpha_sums.size(), band.colour_sums.size() / 3, band.pixels.size() / 4});
    const uint8_t* pixel = band.pixels.data();
    float* colour = band.colour_sums.data();
    for (size_t i = 0; i < count; ++i, pixel += 4, colour += 3) {
        // Bytes start with blue but sums with red, hence the crossed indices.
        colour[0] += band.to_linear[pixel[2]];
        colour[1] += band.to_linear[pixel[1]];
        colour[2] += band.to_linear[pixel[0]];
        band.alpha_sums[i] += float(pixel[3]) * (1.0f / 255);
    }
}

void optics_scale_band(std::span<float> colour_sums, std::span<float> alpha_sums, float factor) {
    for (float& sum : colour_sums) sum *= factor;
    for (float& sum : alpha_sums) sum *= factor;
}

}  // namespace app
