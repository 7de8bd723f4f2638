/*
 * Turns vectors into bytes and back, and ranks them by their dot product with a question.
 * `rank_by_dot_product` scores the vectors in order and leaves the choice to `keep_best`, and the
 * index in each result leads back to the caller's vector.
 */
#include "video_store/products/vectors.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

#include "base/simd.h"

#define SIMD_FILE "video_store/products/dot_product.inc"
#include "base/simd_sets.inc"

namespace app {

static_assert(std::endian::native == std::endian::little, "vectors are stored as they lie in memory");

std::string vector_bytes(std::span<const float> vector) {
    return std::string(reinterpret_cast<const char*>(vector.data()), vector.size_bytes());
}

Vector vector_from_bytes(std::string_view bytes) {
    Vector vector(bytes.size() / sizeof(float));
    // Copying works at any alignment of the bytes, which a cast to float pointers would not. The
    // check avoids passing null pointers to memcpy.
    if (!vector.empty()) std::memcpy(vector.data(), bytes.data(), vector.size() * sizeof(float));
    return vector;
}

float dot_product(std::span<const float> a, std::span<const float> b) {
    return SIMD_CHOOSE(dot_product)(a.data(), b.data(), std::min(a.size(), b.size()));
}

std::vector<RankedVector> keep_best(std::vector<RankedVector> ranked, size_t most) {
    const auto before = [](const RankedVector& a, const RankedVector& b) {
        // NaN compares false with everything and would seem equal to every score, which breaks the
        // strict order that partial_sort requires.
        if (std::isnan(a.score) != std::isnan(b.score)) return std::isnan(b.score);
        if (a.score > b.score || a.score < b.score) return a.score > b.score;
        return a.index < b.index;
    };
    most = std::min(most, ranked.size());
    std::partial_sort(ranked.begin(), ranked.begin() + ptrdiff_t(most), ranked.end(), before);
    ranked.resize(most);
    return ranked;
}

std::vector<RankedVector> rank_by_dot_product(std::span<const float> question,
                                              std::span<const Vector> vectors, size_t most) {
    std::vector<RankedVector> ranked;
    // The size before the insertion is the index of the vector: 0, 1, 2 and so on.
    for (const Vector& vector : vectors) ranked.push_back({ranked.size(), dot_product(question, vector)});
    return keep_best(std::move(ranked), most);
}

}  // namespace app
