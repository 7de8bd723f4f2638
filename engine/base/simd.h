// Loops that are compiled once for each instruction set, and the choice between them.
//
//     #define SIMD_FILE "…/loops.inc"  // namespace SIMD_SET { … } with vectors of SIMD_BYTES
//     #include "base/simd_sets.inc"
//     … SIMD_CHOOSE(function)(…) …
//
// The file includes no usual header: what is compiled for one set only must never be the linker's choice for
// all.
#pragma once

#include <cstdint>

#ifdef __x86_64__
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wuninitialized"  // gcc 12 finds them in its own header
#include <immintrin.h>
#pragma GCC diagnostic pop
#endif

// Calls with many vectors as arguments would cost more than the functions.
#define ALWAYS_INLINE __attribute__((always_inline))
#define SIMD_INLINE ALWAYS_INLINE inline

namespace stage {

// Which instructions this processor has.
enum class SimdLevel : uint8_t { Basic, Avx2, Avx512 };

SimdLevel simd_level();
// For tests: at most this level.
void limit_simd_level(SimdLevel level);

}  // namespace stage

// Of something that lies in the namespaces basic, avx2 and avx512: the best one for this processor.
#ifdef __x86_64__
#define SIMD_CHOOSE(name)                                               \
    (::stage::simd_level() == ::stage::SimdLevel::Avx512 ? avx512::name \
     : ::stage::simd_level() == ::stage::SimdLevel::Avx2 ? avx2::name   \
                                                         : basic::name)
#else
#define SIMD_CHOOSE(name) (basic::name)
#endif
