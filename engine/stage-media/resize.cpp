/*
 * Resizes in two passes, with weights worked out once for each axis. For every output row, the
 * weighted source rows are first summed into one row of floats, then write_pixels() combines its
 * columns and rounds. With straight alpha, the first pass multiplies colours by their alpha and
 * the second divides the sums again. Output rows don't depend on each other, so each range of them
 * needs only its own row of sums.
 */
#include "stage-media/resize.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "base/parallel.h"

#define VECTOR_LOOPS gnu::target_clones("avx2", "default"), gnu::optimize("O3")

namespace stage {
namespace {

// The inputs that make up one output pixel, starting at `first`.
struct Taps {
    size_t first;
    std::vector<float> weights;
};

std::vector<Taps> make_taps(uint32_t from, uint32_t to) {
    // When shrinking, the triangle widens with the ratio so that no source pixel is passed over.
    // When enlarging, it reaches one source pixel to each side, which blends linearly between
    // neighbours.
    const double ratio = double(from) / to, support = std::max(ratio, 1.0);
    std::vector<Taps> all(to);
    for (uint32_t i = 0; i < to; ++i) {
        // From 4 to 2 pixels, output 0 has its centre at 1 and a support of 2. It takes inputs 0
        // to 2 with weights 0.75, 0.75 and 0.25.
        const double center = ratio * (i + 0.5);
        const double begin = std::max(std::floor(center - support), 0.0);
        const double end = std::min(std::ceil(center + support), double(from));
        Taps& taps = all[i];
        taps.first = size_t(begin);
        double sum = 0;
        for (double at = begin; at < end; ++at) {
            const double weight = std::max(0.0, 1 - std::abs(at + 0.5 - center) / support);
            taps.weights.push_back(float(weight));
            sum += weight;
        }
        // Makes the weights add up to 1 even where the edge cuts the triangle off; otherwise the
        // borders would get darker. The example becomes 3/7, 3/7 and 1/7.
        for (float& weight : taps.weights) weight = float(weight / sum);
    }
    return all;
}

[[VECTOR_LOOPS]] void add_row(const uint8_t* __restrict row, size_t bytes, float weight,
                              float* __restrict sum) {
    for (size_t i = 0; i < bytes; ++i) sum[i] += weight * float(row[i]);
}

[[VECTOR_LOOPS]] void add_straight_row(const uint8_t* __restrict row, size_t bytes, float weight,
                                       float* __restrict sum) {
    for (size_t i = 0; i < bytes; i += 4) {
        // Colours are weighted by their opacity, so clear pixels add nothing.
        const float alpha = weight * float(row[i + 3]), share = alpha / 255;
        sum[i] += share * float(row[i]);
        sum[i + 1] += share * float(row[i + 1]);
        sum[i + 2] += share * float(row[i + 2]);
        sum[i + 3] += alpha;
    }
}

void write_pixels(const float* row, const std::vector<Taps>& columns, bool straight_alpha, uint8_t* to) {
    for (const Taps& taps : columns) {
        float sum[4] = {};
        const float* from = row + taps.first * 4;
        for (float weight : taps.weights) {
            for (int k = 0; k < 4; ++k) sum[k] += weight * *from++;
        }
        // Undoes that weighting. White at alpha 128 beside a clear pixel, half each, sums to 64 in
        // every channel, and 64 * 255 / 64 is white again. Entirely clear results stay 0.
        const float part = straight_alpha && sum[3] > 0 ? 255 / sum[3] : 1;
        for (int k = 0; k < 4; ++k) {
            const float value = k < 3 ? sum[k] * part : sum[k];
            *to++ = uint8_t(std::clamp(value + 0.5f, 0.f, 255.f));
        }
    }
}

}  // namespace

// The pictures must not overlap, as rows are written while others are still being read.
void resize_picture(const uint8_t* from, FrameSize size, uint8_t* to, FrameSize wanted, bool straight_alpha) {
    const std::vector<Taps> rows = make_taps(size.height, wanted.height);
    const std::vector<Taps> columns = make_taps(size.width, wanted.width);
    const size_t bytes = size_t(size.width) * 4;
    const auto add = straight_alpha ? add_straight_row : add_row;
    parallel_ranges(wanted.height, 16, [&](size_t begin, size_t end) {
        std::vector<float> sum(bytes);
        for (size_t y = begin; y < end; ++y) {
            std::ranges::fill(sum, 0.f);
            for (size_t i = 0; i < rows[y].weights.size(); ++i) {
                add(from + (rows[y].first + i) * bytes, bytes, rows[y].weights[i], sum.data());
            }
            write_pixels(sum.data(), columns, straight_alpha, to + y * wanted.width * 4);
        }
    });
}

}  // namespace stage
