/*
 * Computes glow, lens effects and averages on the processor, through a table of loops chosen for
 * an instruction set. start_finishing prepares what the rows share: the parameters and, if there
 * is a glow, four ever smaller blurred levels. After that finish_row only reads this state, so
 * rows can be finished in any order. RowMean is separate and keeps running sums between its calls.
 */
#include "stage-gpu/finish/finish.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "base/parallel.h"
#include "base/simd.h"

namespace stage {
namespace {

// Declared for the loops that are shared with the canvas.
struct Packed {
    uint16_t bits;
};

// Leads from one level of the glow to the next.
struct GlowStep {
    uint32_t width = 0, height = 0;  // of the next level
    float threshold, knee;           // below 0, everything glows
    std::vector<float> weights;      // by distance of the texel
};

// The loops, compiled for one instruction set.
struct FinishLoops {
    void (*shrink_row)(const HalfPixels& from, const GlowStep&, uint32_t y, uint16_t* to);
    void (*blur_column)(const uint16_t* texels, const GlowStep&, uint32_t y, uint16_t* to);
    void (*finish)(const Finishing&, const uint16_t* row, uint32_t y, uint16_t* to);
    void (*add_row)(const uint16_t* row, size_t channels, float* sums);
    void (*mean_row)(const float* sums, size_t channels, float count, uint16_t* to);
};

#define SIMD_FILE "stage-gpu/finish/all.inc"
#include "base/simd_sets.inc"

const FinishLoops& loops() {
    return SIMD_CHOOSE(loops);
}

constexpr size_t longest_vector = 16;

// Returns one half of a symmetric bell curve, centre first. The sum counts the centre once and the
// others twice, so that both sides together add up to 1. With sigma 1 and one tap, 1 and 0.607 are
// divided by 2.213 and become 0.452 and 0.274.
std::vector<float> glow_weights(const GlowBlur& blur) {
    std::vector<float> weights;
    float sum = 0;
    for (float k = 0; k <= blur.taps; ++k) {
        weights.push_back(std::exp(-0.5f * k * k / (blur.sigma * blur.sigma)));
        sum += k == 0 ? 1 : 2 * weights.back();
    }
    for (float& weight : weights) weight /= sum;
    return weights;
}

GlowLevel build_level(const HalfPixels& from, const GlowStep& step) {
    const size_t row = size_t(step.width) * 4;
    // Holds the level after shrinking but before the blur down the columns, with 16 spare values
    // behind the last row.
    std::vector<uint16_t> along(row * step.height + longest_vector);
    GlowLevel level{step.width, step.height, std::vector<uint16_t>(row * step.height)};
    const auto each_row = [&](auto&& body) {
        parallel_ranges(step.height, 8, [&](size_t begin, size_t end) {
            for (size_t y = begin; y < end; ++y) body(uint32_t(y), y * row);
        });
    };
    each_row([&](uint32_t y, size_t at) { loops().shrink_row(from, step, y, &along[at]); });
    // The blur gets the whole of `along`, not one row, so this pass must not start before the
    // first has filled all rows.
    each_row([&](uint32_t y, size_t at) { loops().blur_column(along.data(), step, y, &level.texels[at]); });
    return level;
}

}  // namespace

FinishParams finish_params(const OpticsSettings& settings, uint64_t frame) {
    // The frame number is split into two halves of 32 bits: 4294967301 becomes x = 5 and y = 1.
    return {.glow = settings.bloom,
            .lens = settings.lens_distortion * 0.38f,
            .fringes = settings.chromatic_aberration * 0.018f,
            .grain = settings.grain,
            .frame = {uint32_t(frame), uint32_t(frame >> 32)},
            .seed = settings.seed};
}

GlowBlur glow_blur(const OpticsSettings& settings, bool final_quality) {
    return {std::min(2 * settings.bloom_radius, 5.5f), final_quality ? 6.f : 3.f};
}

float glow_knee(float threshold) {
    // Keeps the knee above zero even if the threshold is 0; a threshold of 0.8 gives 0.4.
    return std::max(threshold * 0.5f, 0.00001f);
}

Finishing start_finishing(const HalfPixels& picture, const OpticsSettings& settings, uint64_t frame,
                          bool final_quality) {
    // Only a view of the texels is stored, so the caller must keep them alive until the last row
    // is finished.
    Finishing work{picture, finish_params(settings, frame)};
    if (work.params.glow == 0) return work;
    GlowStep step{.threshold = settings.bloom_threshold,
                  .knee = glow_knee(settings.bloom_threshold),
                  .weights = glow_weights(glow_blur(settings, final_quality))};
    HalfPixels from = picture;
    for (GlowLevel& level : work.glow) {
        // Rounds up, so that a side never shrinks to zero: 5 becomes 3, 2, 1 and 1 again.
        step.width = (from.width + 1) / 2, step.height = (from.height + 1) / 2;
        level = build_level(from, step);
        from = level.pixels();
        // The first level has already picked out the bright parts, so the later ones take
        // everything.
        step.threshold = -1;
    }
    return work;
}

void finish_row(const Finishing& work, const uint16_t* row, uint32_t y, uint16_t* to) {
    loops().finish(work, row, y, to);
}

RowMean::RowMean(uint32_t width) : channels_(size_t(width) * 4), sums_(channels_ + longest_vector) {}

void RowMean::add(const uint16_t* row) {
    loops().add_row(row, channels_, sums_.data());
    ++count_;
}

void RowMean::take(uint16_t* to) {
    loops().mean_row(sums_.data(), channels_, float(count_), to);
    std::ranges::fill(sums_, 0.f);
    count_ = 0;
}

}  // namespace stage
