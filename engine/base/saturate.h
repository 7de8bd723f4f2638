// Numbers from outside as whole numbers. A plain conversion of what doesn't fit is undefined.
#pragma once

#include <concepts>
#include <cstdint>
#include <limits>

namespace stage {

// Cuts off the fraction. Beyond the type's range it gives the nearest end, for NaN 0.
template <std::integral T>
constexpr T saturate(double value) {
    constexpr T least = std::numeric_limits<T>::min(), most = std::numeric_limits<T>::max();
    if (value != value) return 0;
    // `most` of 64 bits rounds up as a double, to the first value that doesn't fit.
    if (value >= double(most)) return most;
    if (value <= double(least)) return least;
    return T(value);
}

static_assert(saturate<int64_t>(9223372036854775807.0) == INT64_MAX && saturate<uint8_t>(-0.5) == 0);
static_assert(saturate<uint8_t>(255.5) == 255 && saturate<int32_t>(-2147483648.5) == INT32_MIN);

}  // namespace stage
