// Vectors for the meaning of texts and pictures. Their length is 1, so the dot product of two tells how
// similar they are.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace app {

using Vector = std::vector<float>;

// The stored form: 32-bit numbers in little-endian order. Extra bytes at the end are ignored.
std::string vector_bytes(std::span<const float> vector);
Vector vector_from_bytes(std::string_view bytes);

// If the lengths differ, only uses the shorter one.
float dot_product(std::span<const float> a, std::span<const float> b);

struct RankedVector {
    size_t index = 0;
    float score = 0;
};
// Returns up to `most` entries, best first. Equal ones keep their order, and NaN comes last.
std::vector<RankedVector> keep_best(std::vector<RankedVector> ranked, size_t most);
std::vector<RankedVector> rank_by_dot_product(std::span<const float> question,
                                              std::span<const Vector> vectors, size_t most);

}  // namespace app
