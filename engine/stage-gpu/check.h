// Checks and texts shared by several passes.
#pragma once

#include <span>

#include "stage-core/value/value.h"
#include "stage-gpu/objects.h"

namespace stage {

// Returns [0.5, 1.0], for example.
std::string number_list(std::span<const double> numbers);
std::string number_list(std::span<const float> numbers);
template <class T>
std::string number_list(std::initializer_list<T> numbers) {
    return number_list(std::span<const T>(numbers.begin(), numbers.size()));
}

// Each component must be from 0 to 1.
Result<void, GpuResourceError> check_color(const Rgba& color);

// Checks pictures that are combined texel by texel. The message begins with "합성 입력 크기".
Result<void, GpuResourceError> check_same_size(uint32_t width, uint32_t height, uint32_t wanted_width,
                                               uint32_t wanted_height);

}  // namespace stage
