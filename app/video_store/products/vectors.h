// Vectors that stand for the meaning of texts and pictures. Their length is 1, so the dot product of two
// tells how near they are.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace app {

using Vector = std::vector<float>;

// As they are stored: numbers of 32 bits, the lowest byte first. Bytes left over don't count.
std::string vector_bytes(std::span<const float> vector);
Vector vector_from_bytes(std::string_view bytes);

// Over the length of the shorter one.
float dot_product(std::span<const float> a, std::span<const float> b);

struct RankedVector {
    size_t index = 0;
    float score = 0;
};
// The best ones, at most so many, best first; equal ones in their order, and what isn't a number last.
std::vector<RankedVector> keep_best(std::vector<RankedVector> ranked, size_t most);
std::vector<RankedVector> rank_by_dot_product(std::span<const float> question,
                                              std::span<const Vector> vectors, size_t most);

}  // namespace app
