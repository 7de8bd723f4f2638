#include "stage-fx/loops/loops.h"

#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wuninitialized"  // gcc 12 finds them in its own header
#include <immintrin.h>
#pragma GCC diagnostic pop

#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

#include "base/simd_level.h"
#include "stage-fx/loops/params.h"

namespace stage {
namespace {

struct Packed {
    uint16_t bits;
};

#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wpsabi"  // vectors are passed only within this file
// Calls with many vectors as arguments would cost more than the functions.
#define ALWAYS_INLINE __attribute__((always_inline))
#define LANES 4
namespace basic {
#include "stage-fx/loops/all.inc"
}  // namespace basic
#undef LANES

#ifdef __x86_64__
#pragma GCC push_options
#pragma GCC target("avx2,f16c")
#define LANES 8
namespace avx2 {
#include "stage-fx/loops/all.inc"
}  // namespace avx2
#undef LANES
#pragma GCC pop_options

#pragma GCC push_options
#pragma GCC target("avx2,f16c,avx512f,avx512bw,avx512dq,avx512vl,prefer-vector-width=512")
#define LANES 16
namespace avx512 {
#include "stage-fx/loops/all.inc"
}  // namespace avx512
#undef LANES
#pragma GCC pop_options
#endif
#pragma GCC diagnostic pop

}  // namespace

const PassLoops& pass_loops() {
    return SIMD_CHOOSE(loops);
}

}  // namespace stage
