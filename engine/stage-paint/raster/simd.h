// Not a usual header: compiles the file STAGE_SIMD_FILE once for each instruction set that is used, in a
// namespace of its own. SIMD_CHOOSE(f) is the f of the best set that this processor has.
//
// The file writes its loops with the vectors of simd_types.h and includes nothing itself: what is compiled
// for one set only must never be the linker's choice for all.
#ifndef STAGE_SIMD_FILE
#error "define STAGE_SIMD_FILE before including this"
#endif

#include <immintrin.h>

#include "base/simd_level.h"

#define SIMD_INLINE __attribute__((always_inline)) inline

#define SIMD_SET basic
#define SIMD_BYTES 16
#include "stage-paint/raster/simd_types.h"
#include STAGE_SIMD_FILE
#undef SIMD_SET
#undef SIMD_BYTES

#pragma GCC push_options
#pragma GCC target("avx2,bmi,bmi2,lzcnt,popcnt")
#define SIMD_SET avx2
#define SIMD_BYTES 32
#include "stage-paint/raster/simd_types.h"
#include STAGE_SIMD_FILE
#undef SIMD_SET
#undef SIMD_BYTES
#pragma GCC pop_options

#pragma GCC push_options
#pragma GCC target("avx512f,avx512bw,avx512dq,avx512vl,avx2,bmi,bmi2,lzcnt,popcnt,prefer-vector-width=512")
#define SIMD_SET avx512
#define SIMD_BYTES 64
#include "stage-paint/raster/simd_types.h"
#include STAGE_SIMD_FILE
#undef SIMD_SET
#undef SIMD_BYTES
#pragma GCC pop_options
