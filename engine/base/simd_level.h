// Which instructions this processor has. Whatever is compiled once for each set chooses by it.
#pragma once

#include <cstdint>

namespace stage {

enum class SimdLevel : uint8_t { Basic, Avx2, Avx512 };

SimdLevel simd_level();
// For tests: at most this level.
void limit_simd_level(SimdLevel level);

}  // namespace stage

// Of something that lies in the namespaces basic, avx2 and avx512: the best one for this processor.
#ifdef __x86_64__
#define SIMD_CHOOSE(name)                                       \
    (::stage::simd_level() == ::stage::SimdLevel::Avx512 ? avx512::name \
     : ::stage::simd_level() == ::stage::SimdLevel::Avx2 ? avx2::name   \
                                                         : basic::name)
#else
#define SIMD_CHOOSE(name) (basic::name)
#endif
