// Which instructions this processor has.
#pragma once

#include <cstdint>

namespace stage::raster {

enum class SimdLevel : uint8_t { Basic, Avx2, Avx512 };

SimdLevel simd_level();
// For tests: at most this level.
void limit_simd_level(SimdLevel level);

}  // namespace stage::raster
