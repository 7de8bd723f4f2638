/*
 * Builds the pixel loops of all.inc for several instruction sets, and pass_loops returns the table
 * that SIMD_CHOOSE picks.
 */
#include "stage-fx/loops/loops.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

#include "base/simd.h"
#include "stage-fx/loops/params.h"

namespace stage {
namespace {

struct Packed {
    uint16_t bits;
};

#define SIMD_FILE "stage-fx/loops/all.inc"
#include "base/simd_sets.inc"

}  // namespace

const PassLoops& pass_loops() {
    return SIMD_CHOOSE(loops);
}

}  // namespace stage
