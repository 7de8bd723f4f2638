/*
 * Finishes pictures in linear light: bytes are decoded into planes, glow is added to them, and
 * each row is encoded back to bytes with lens, grain and dither. The accumulator enters this path
 * with the mean of its pictures, and the function for a single frame with one decoded picture. If
 * a device is given, both hand the work to it instead. Rows are spread over threads, so each step
 * writes only its own row and a step that reads other rows waits for the one before.
 */
#include "editor_optics/finish.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <memory>
#include <span>

#include "base/parallel.h"
#include "base/simd.h"
#include "editor_optics/accumulate.h"

namespace app {

using namespace stage;

namespace {

// A picture in linear light, with separate planes for red, green and blue. Copies share its memory.
struct Planes {
    uint32_t width, height;
    // Rounds up to a multiple of 16 with at least 16 floats to spare: widths 61 and 64 both give
    // 80. Width and height must be declared before this, as the initialisers use them.
    size_t stride = (width + 31) & ~15U;  // floats
    // There is room after the last row, since some loops read two vectors at once.
    std::shared_ptr<float[]> values = std::make_shared_for_overwrite<float[]>(stride * height * 3 + 32);

    // The values start out undefined, so every row must be written before it is read.
    Planes(uint32_t width, uint32_t height) : width(width), height(height) {}
    float* row(int channel, uint32_t y) const { return &values[(size_t(channel) * height + y) * stride]; }
};

// Makes the next smaller picture of the glow.
struct GlowStep {
    float threshold, knee;  // 0: everything glows
};

// Tells from where each pixel takes its colours. The bend moves all of them away from or towards the centre,
// and the fringe moves red and blue to opposite sides of green.
struct Lens {
    float x, y;  // the centre
    float unit;  // scales the distance to a corner to 1
    float bend, fringe, zoom;
    bool bends;
};

// The loops compiled for one instruction set.
struct OpticsLoops {
    void (*decode_row)(uint8_t* pixels, const float* to_linear, const Planes& to, uint32_t y);
    void (*shrink_row)(const Planes& from, const GlowStep&, const Planes& to, uint32_t y);
    void (*blur_across)(const Planes& from, std::span<const float> weights, const Planes& to, uint32_t y);
    void (*blur_down)(const Planes& from, std::span<const float> weights, const Planes& to, uint32_t y);
    void (*add_glow)(const Planes& level, float strength, const Planes& to, uint32_t y);
    void (*encode_row)(const Planes& from, const Lens&, const OpticsParams&, uint32_t y, uint8_t* pixels);
};

// The types above must come first, since the loops compiled here take them as arguments.
#define SIMD_FILE "editor_optics/all.inc"
#include "base/simd_sets.inc"

const OpticsLoops& loops() {
    return SIMD_CHOOSE(loops);
}

template <class Body>
void each_row(uint32_t height, Body&& body) {
    parallel_ranges(height, 16, [&](size_t begin, size_t end) {
        for (size_t y = begin; y < end; ++y) body(uint32_t(y));
    });
}

const std::array<float, 256>& srgb_decode_table() {
    static const std::array<float, 256> table = [] {
        std::array<float, 256> values;
        for (size_t i = 0; i < 256; ++i) {
            const double c = double(i) / 255;
            // This is the sRGB curve. Bytes up to 10 lie on its straight part, and 128 gives about
            // 0.216.
            values[i] = float(c <= 0.04045 ? c / 12.92 : std::pow((c + 0.055) / 1.055, 2.4));
        }
        return values;
    }();
    return table;
}

// The weights from the centre to one side.
std::vector<float> glow_weights(float radius) {
    // The lower limit avoids a division by zero for radius 0. Radius 1 gives sigma 1.6 and 5
    // weights beside the centre, and wide blurs stop at 12.
    const float sigma = std::max(radius * 1.6f, 0.25f);
    const int reach = std::clamp(int(std::ceil(3 * sigma)), 1, 12);
    std::vector<float> weights;
    float sum = 0;
    for (int k = 0; k <= reach; ++k) {
        weights.push_back(std::exp(float(-k * k) * 0.5f / (sigma * sigma)));
        // Every weight but the centre is used on both sides and so counts twice. The total is then
        // 1, and an even area keeps its brightness.
        sum += k ? 2 * weights.back() : weights.back();
    }
    for (float& weight : weights) weight /= sum;
    return weights;
}

void add_all_glow(const Planes& picture, const OpticsParams& params) {
    // The shares add up to 2.32, the divisor below, so all levels together add params.bloom times
    // the glow.
    constexpr float shares[] = {1, 0.65f, 0.42f, 0.25f};
    const std::vector<float> weights = glow_weights(params.radius);
    GlowStep step = {params.threshold, std::max(params.threshold * 0.5f, 0.05f)};
    std::vector<Planes> levels;
    // This shares the picture's memory. That is fine because the picture isn't changed until all
    // levels are done.
    Planes from = picture;
    for (size_t i = 0; i < std::size(shares); ++i) {
        // Halves round down but not below 1: a width of 61 gives 30, 15, 7 and 3.
        const Planes level(std::max(from.width / 2, 1U), std::max(from.height / 2, 1U));
        const Planes between(level.width, level.height);
        // Shrinking and blurring across need only row y of the level, so they share a pass.
        // Blurring down reads neighbouring rows and needs a pass of its own, with a second buffer
        // as its source.
        each_row(level.height, [&](uint32_t y) {
            loops().shrink_row(from, step, level, y);
            loops().blur_across(level, weights, between, y);
        });
        each_row(level.height, [&](uint32_t y) { loops().blur_down(between, weights, level, y); });
        levels.push_back(level);
        from = level;
        // The first level has already dropped what is too dark, so the later ones take everything.
        step.threshold = 0;
    }
    each_row(picture.height, [&](uint32_t y) {
        for (size_t i = 0; i < levels.size(); ++i)
            loops().add_glow(levels[i], params.bloom * shares[i] / 2.32f, picture, y);
    });
}

// Zooms in just enough that no colour comes from outside the picture.
Lens lens_of(const Planes& picture, const OpticsParams& params) {
    const float x = float(picture.width - 1) / 2, y = float(picture.height - 1) / 2;
    // At least 1, so that a picture one pixel wide and high doesn't divide by zero.
    const float across = std::max(x, 1.f), down = std::max(y, 1.f);
    const float unit = 1 / std::hypot(across, down);
    const float bend = 0.35f * params.lens;
    const float fringe = std::min(across, down) * unit * params.aberration * 0.012f;
    // The farthest reach at the corner, where the distance is 1. A lens of 0.5 gives 1.175 and so
    // a zoom of about 0.85.
    float most = std::max((1 + bend) * (1 + fringe), 1.f);
    // With bend inwards and fringe outwards, the product can peak between centre and corner. Its
    // slope is zero at way: bend -0.00498 and fringe 0.005 give about 0.4. Outside 0 to 1 the ends
    // decide.
    if (bend < 0 && fringe > 0) {
        const float way = -(bend + fringe) / (2 * bend * fringe);
        if (0 < way && way < 1) most = std::max(most, (1 + bend * way) * (1 + fringe * way));
    }
    return {x, y, unit, bend, fringe, 1 / most, params.lens != 0 || params.aberration > 0};
}

void finish_planes(const Planes& picture, const OpticsParams& params, uint8_t* pixels) {
    // Glow is added to the planes in place, so it must be complete before the lens reads them.
    if (params.bloom > 0) add_all_glow(picture, params);
    const Lens lens = lens_of(picture, params);
    each_row(picture.height, [&](uint32_t y) {
        loops().encode_row(picture, lens, params, y, pixels + size_t(y) * picture.width * 4);
    });
}

}  // namespace

SubframeAccumulator::SubframeAccumulator(FrameSize size, std::shared_ptr<OpticsDevice> device)
    : size_(size), device_(std::move(device)) {
    if (device_) return;
    colour_sums_.resize(size_t(size.width) * size.height * 3);
    alpha_sums_.resize(size_t(size.width) * size.height);
}

OpticsResult SubframeAccumulator::push(const uint8_t* pixels) {
    if (device_) return device_->add(sum_, size_, pixels);
    each_row(size_.height, [&](uint32_t y) {
        // The index of the row's first pixel. Each row is a band of its own, so threads never add
        // to the same sum.
        const size_t width = size_.width, at = y * width;
        optics_accumulate_band({{pixels + at * 4, width * 4},
                                std::span(colour_sums_).subspan(at * 3, width * 3),
                                std::span(alpha_sums_).subspan(at, width),
                                srgb_decode_table()});
    });
    ++count_;
    return {};
}

OpticsResult SubframeAccumulator::finish(uint8_t* pixels, const OpticsSpec& optics, uint32_t seed) {
    const OpticsParams params = resolve_optics_params(optics, seed);
    if (device_) return device_->finish(sum_, size_, pixels, params);
    const Planes picture(size_.width, size_.height);
    each_row(size_.height, [&](uint32_t y) {
        const size_t width = size_.width;
        const auto colours = std::span(colour_sums_).subspan(y * width * 3, width * 3);
        // Scales the sums themselves, which is why a second call would give a darker picture. One
        // picture needs no scaling, and none at all gives black without dividing by 0.
        if (count_ > 1) optics_scale_band(colours, {}, 1 / float(count_));
        float* const rows[] = {picture.row(0, y), picture.row(1, y), picture.row(2, y)};
        for (size_t x = 0; x < width; ++x)
            for (int c = 0; c < 3; ++c) rows[c][x] = colours[x * 3 + c];
    });
    finish_planes(picture, params, pixels);
    return {};
}

OpticsResult apply_optics_single_frame(FrameSize size, uint8_t* pixels, const OpticsSpec& optics,
                                       uint32_t seed, const std::shared_ptr<OpticsDevice>& device) {
    // Returning before any decoding keeps the bytes exactly as they were.
    if (!optics_activity(optics).finishes) return {};
    if (device) {
        OpticsDevice::Sum sum;
        TRY(device->add(sum, size, pixels));
        return device->finish(sum, size, pixels, resolve_optics_params(optics, seed));
    }
    const Planes picture(size.width, size.height);
    // All rows are decoded before finish_planes writes to the same pixels, since glow and lens
    // also read other rows.
    each_row(size.height, [&](uint32_t y) {
        loops().decode_row(pixels + size_t(y) * size.width * 4, srgb_decode_table().data(), picture, y);
    });
    finish_planes(picture, resolve_optics_params(optics, seed), pixels);
    return {};
}

}  // namespace app
