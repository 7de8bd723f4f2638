// Compiles loops once for each instruction set, and chooses between them at run time.
//
//     #define SIMD_FILE "…/loops.inc"  // namespace SIMD_SET { … } with vectors of SIMD_BYTES
//     #include "base/simd_sets.inc"
//     … SIMD_CHOOSE(function)(…) …
//
// The file must not include ordinary headers: the linker might otherwise pick a function compiled for one
// instruction set and use it everywhere.
#pragma once

#include <cstdint>

#ifdef __x86_64__
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wuninitialized"  // a false alarm in gcc 12's own header
#include <immintrin.h>
#pragma GCC diagnostic pop
#endif

// Calls that pass many vectors would cost more than the functions themselves.
#define ALWAYS_INLINE __attribute__((always_inline))
#define SIMD_INLINE ALWAYS_INLINE inline

namespace stage {

// The instruction set that this processor supports.
enum class SimdLevel : uint8_t { Basic, Avx2, Avx512 };

SimdLevel simd_level();
// For tests: use at most this level.
void limit_simd_level(SimdLevel level);

}  // namespace stage

// Picks the best version for this processor of something that exists in the namespaces basic, avx2 and
// avx512.
#ifdef __x86_64__
#define SIMD_CHOOSE(name)                                               \
    (::stage::simd_level() == ::stage::SimdLevel::Avx512 ? avx512::name \
     : ::stage::simd_level() == ::stage::SimdLevel::Avx2 ? avx2::name   \
                                                         : basic::name)
#else
#define SIMD_CHOOSE(name) (basic::name)
#endif
