// The functions of `image_adjust` as tables. In a shader, computing powers and roots would be too slow, and
// slightly different on each device.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

namespace stage {

// 4226 entries: the value at 0, followed by 128 values for each power of two from 2^-32 to 2.
constexpr size_t log_table_size = 4226;
constexpr uint32_t log_table_first_bits = 0x2f800000;  // for the float 2^-32

// Converts from the layer's encoding to the one in which pictures are adjusted, and back, and has cube roots.
// With "gamma", the layer's values are used as they are; otherwise they are linear light.
const std::vector<float>& encoding_tables(std::string_view space);

// The new brightness for each brightness, then how much the distance of a colour from its grey grows.
std::vector<float> build_exposure_tables(double exposure);

enum class Tone { Contrast, Highlights, Shadows };
// First how much vivid colours are spared. Then, for 4097 lightnesses from -16 to 100, the new lightness and
// the factor for the colour.
std::vector<float> build_tone_tables(Tone tone, double amount);

}  // namespace stage
