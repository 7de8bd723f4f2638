/*
 * Stores vectors as bytes, reads them back and finds those most similar to a question.
 * `rank_by_dot_product` computes one score for each vector and hands the list to `keep_best`,
 * which orders only as many entries as were asked for. Nothing is kept between calls.
 */
#include "video_store/vectors.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

namespace app {

static_assert(std::endian::native == std::endian::little, "vectors are stored as they lie in memory");

std::string vector_bytes(std::span<const float> vector) {
    return std::string(reinterpret_cast<const char*>(vector.data()), vector.size_bytes());
}

Vector vector_from_bytes(std::string_view bytes) {
    // Division rounds down, so 10 bytes give two numbers and the last two bytes are dropped.
    Vector vector(bytes.size() / sizeof(float));
    if (!vector.empty()) std::memcpy(vector.data(), bytes.data(), vector.size() * sizeof(float));
    return vector;
}

// Four numbers, as each processor adds them at once.
using Four = float __attribute__((vector_size(16)));

// Reads 16 bytes from each pointer, so the caller must make sure that four numbers are left.
// memcpy allows addresses that aren't multiples of 16.
static Four four_products(const float* a, const float* b) {
    Four left, right;
    std::memcpy(&left, a, sizeof left);
    std::memcpy(&right, b, sizeof right);
    return left * right;
}

float dot_product(std::span<const float> a, std::span<const float> b) {
    const size_t size = std::min(a.size(), b.size());
    // One sum would wait for each addition; four side by side are as fast as the memory.
    Four first = {}, second = {}, third = {}, fourth = {};
    size_t at = 0;
    // With 37 numbers, this loop runs at 0 and 16, and the last loop adds the remaining five one
    // at a time.
    for (; at + 16 <= size; at += 16) {
        const float *left = a.data() + at, *right = b.data() + at;
        first += four_products(left, right);
        second += four_products(left + 4, right + 4);
        third += four_products(left + 8, right + 8);
        fourth += four_products(left + 12, right + 12);
    }
    // Floating-point sums depend on the order of additions, so another grouping can change the
    // last digits of a score.
    const Four sums = (first + second) + (third + fourth);
    float sum = (sums[0] + sums[1]) + (sums[2] + sums[3]);
    for (; at < size; ++at) sum += a[at] * b[at];
    return sum;
}

std::vector<RankedVector> keep_best(std::vector<RankedVector> ranked, size_t most) {
    const auto before = [](const RankedVector& a, const RankedVector& b) {
        // Without this line NaN would seem equal to every score, and partial_sort needs a
        // consistent order.
        if (std::isnan(a.score) != std::isnan(b.score)) return std::isnan(b.score);
        if (a.score > b.score || a.score < b.score) return a.score > b.score;
        return a.index < b.index;
    };
    // partial_sort must not get a middle beyond the end, so asking for 10 of 3 entries sorts all
    // 3.
    most = std::min(most, ranked.size());
    std::partial_sort(ranked.begin(), ranked.begin() + ptrdiff_t(most), ranked.end(), before);
    ranked.resize(most);
    return ranked;
}

std::vector<RankedVector> rank_by_dot_product(std::span<const float> question,
                                              std::span<const Vector> vectors, size_t most) {
    std::vector<RankedVector> ranked;
    for (const Vector& vector : vectors) ranked.push_back({ranked.size(), dot_product(question, vector)});
    return keep_best(std::move(ranked), most);
}

}  // namespace app
