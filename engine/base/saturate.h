// Converts numbers from outside to integers. A plain conversion is undefined if the number doesn't fit.
#pragma once

#include <concepts>
#include <cstdint>
#include <limits>

namespace stage {

// Drops the fraction. Numbers beyond the type's range give the nearest limit, NaN gives 0.
template <std::integral T>
constexpr T saturate(double value) {
    constexpr T least = std::numeric_limits<T>::min(), most = std::numeric_limits<T>::max();
    if (value != value) return 0;
    // The largest 64-bit integer becomes a double that is one too large, so that value must be excluded.
    if (value >= double(most)) return most;
    if (value <= double(least)) return least;
    return T(value);
}

static_assert(saturate<int64_t>(9223372036854775807.0) == INT64_MAX && saturate<uint8_t>(-0.5) == 0);
static_assert(saturate<uint8_t>(255.5) == 255 && saturate<int32_t>(-2147483648.5) == INT32_MIN);

}  // namespace stage
