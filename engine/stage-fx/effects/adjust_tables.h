// The functions of `image_adjust` as tables: shaders would compute powers and roots too slowly, and each
// device a little differently.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

namespace stage {

// 4226 entries: the value at 0, then those at 128 places for each power of two from 2^-32 to 2.
constexpr size_t log_table_size = 4226;
constexpr uint32_t log_table_first_bits = 0x2f800000;  // of the float 2^-32

// From the layer's encoding to the one in which pictures are adjusted, back again, and cube roots. "gamma":
// the layer's values are seen as they are; else they are linear light.
const std::vector<float>& encoding_tables(std::string_view space);

// The brightness that a brightness gets, then how much a colour's distance from its grey grows.
std::vector<float> build_exposure_tables(double exposure);

enum class Tone { Contrast, Highlights, Shadows };
// How strongly vivid colours escape; then for 4097 lightnesses from -16 to 100 the new one, then what the
// colour is multiplied by.
std::vector<float> build_tone_tables(Tone tone, double amount);

}  // namespace stage
