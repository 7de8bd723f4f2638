/*
 * Detects the processor's vector instructions once, when the program starts, and keeps the level
 * that SIMD_CHOOSE asks for on each use.
 */
#include "base/simd.h"

#include <algorithm>
#include <atomic>

namespace stage {
namespace {

SimdLevel find_level() {
#ifdef __x86_64__
    __builtin_cpu_init();
    // All three are needed: a processor with AVX2 but without BMI2 or F16C gets Basic.
    const bool avx2 =
        __builtin_cpu_supports("avx2") && __builtin_cpu_supports("bmi2") && __builtin_cpu_supports("f16c");
    if (!avx2) return SimdLevel::Basic;
    const bool wide = __builtin_cpu_supports("avx512f") && __builtin_cpu_supports("avx512bw") &&
                      __builtin_cpu_supports("avx512dq") && __builtin_cpu_supports("avx512vl");
    return wide ? SimdLevel::Avx512 : SimdLevel::Avx2;
#else
    return SimdLevel::Basic;
#endif
}

const SimdLevel found = find_level();
std::atomic<SimdLevel> level = found;

}  // namespace

SimdLevel simd_level() {
    return level.load(std::memory_order_relaxed);
}

void limit_simd_level(SimdLevel limit) {
    // Relies on the enum's ascending order. A limit above `found` changes nothing, and a later
    // call can raise the level again.
    level = std::min(found, limit);
}

}  // namespace stage
