/*
 * Turns a layer's alpha into a silhouette that is multiplied, grown or shrunk, and then blurred.
 * The rectangle functions work forwards from the layer to find the area it can cover. The drawing
 * functions work backwards from the target, so that each pass draws no more than the next one
 * reads. Both sides use the same margins and must change together, or passes would be cut off.
 */
#include "stage-fx/effects/silhouette.h"

#include <algorithm>
#include <cmath>

#include "stage-fx/effects/taps.h"
#include "stage-fx/shaders/morph.wgsl.h"

namespace stage {
namespace {

Result<PixelRect, EffectError> spread_rect(const PixelRect& layer, const Softening& softening) {
    // The edge of the grown silhouette is half covered.
    const double margin = softening.spread > 0 ? std::ceil(softening.spread) + 1 : 0;
    // Shrinking needs no margin. A spread of 2.5 gives 3 + 1 = 4 texels.
    return grow(layer, margin, margin, softening.spread_error);
}

Result<PixelRect, EffectError> blurred_rect(const PixelRect& spread, const Softening& softening) {
    const double reach = blur_reach(softening.kernel, softening.size);
    return grow(spread, reach, reach, softening.blur_error);
}

// The neighbours that contribute when a silhouette grows by `length` texels, nearest first: where they are,
// and how much each adds to its own coverage.
std::vector<float> build_taps(double length) {
    // A neighbour offers `length - distance` plus its own coverage. As coverage is at most 1,
    // those at length + 1 or farther could add nothing. Length 0 leaves the centre alone, while
    // length 1 gives nine taps with 1, 0 and about -0.41.
    struct Tap {
        int x, y;
        double distance;
    };
    std::vector<Tap> taps;
    const int radius = int(std::ceil(length));
    for (int y = -radius; y <= radius; ++y)
        for (int x = -radius; x <= radius; ++x)
            if (const double distance = std::sqrt(x * x + y * y); distance < length + 1)
                taps.push_back({x, y, distance});
    // The additions never rise along the list: once a tap cannot win even with full coverage, no
    // later one can. The stable sort keeps equal distances in row order.
    std::ranges::stable_sort(taps, {}, &Tap::distance);
    std::vector<float> weights;
    for (const auto& [x, y, distance] : taps)
        weights.insert(weights.end(), {float(x), float(y), float(length - distance)});
    return weights;
}

// The blocks of the bounds that overlap the target.
PixelRect blocks_of(const PixelRect& target) {
    // Floor rather than integer division, which rounds towards zero and would put texel -1 into
    // block 0 instead of block -1.
    const auto block = [](int64_t at) { return int32_t(std::floor(double(at) / morph_block)); };
    const int32_t x = block(target.x), y = block(target.y);
    return {x, y, uint32_t(block(target.right() - 1) - x + 1), uint32_t(block(target.bottom() - 1) - y + 1)};
}

Result<PassImage, EffectError> morph_step(PassContext& run, const PassImage& shape, const PixelRect& target,
                                          const MorphParams& params, const std::vector<float>& taps) {
    const auto pass = [&](std::string_view entry, PassLoop PassLoops::*loop, std::vector<PassImage> inputs,
                          const PixelRect& target) {
        return record_effect_pass(run, target,
                                  {.shader = "morph",
                                   .source = shaders::morph,
                                   .entry = entry,
                                   .inputs = std::move(inputs),
                                   .params = pack(params),
                                   .weights = taps,
                                   .loop = loop});
    };
    // A single tap means length 0, so there is just the gain to apply and no surroundings to
    // search.
    if (params.taps == 1) return pass("morph", &PassLoops::morph, {shape}, target);
    // Most texels are far from any edge, which the bounds of their surroundings tell quickly.
    const PixelRect blocks = blocks_of(target);
    // One more block on each side, since the next pass looks at neighbouring blocks. That is far
    // enough because no step is longer than a block.
    const PassImage bounds =
        TRY(pass("block_bounds", &PassLoops::block_bounds, {shape}, *irect_outset(blocks, 1, 1, 1, 1)));
    const PassImage wide = TRY(pass("wide_bounds", &PassLoops::wide_bounds, {bounds}, blocks));
    return pass("morph", &PassLoops::morph, {shape, wide}, target);
}

// Large distances are covered in equal steps.
int count_steps(double distance) {
    constexpr double longest_step = morph_block;
    // At least one step, even for distance 0: the gain still needs a pass, and morph_silhouette
    // divides by this count.
    return int(std::max(std::ceil(std::abs(distance) / longest_step), 1.0));
}

}  // namespace

double softening_reads(const Softening& softening, Point offset) {
    const double moved = std::ceil(std::max(std::abs(offset.x), std::abs(offset.y))) + 1;
    // Each step reads a whole number of texels, less than one above its share, so one texel per
    // step covers the rounding.
    const double spread = std::abs(softening.spread) + count_steps(softening.spread);
    return moved + spread + blur_reads_around(softening.kernel, softening.size);
}

Result<PixelRect, EffectError> softened_rect(const PixelRect& layer, const Softening& softening) {
    return blurred_rect(TRY(spread_rect(layer, softening)), softening);
}

Result<PassImage, EffectError> soften_silhouette(PassContext& run, const PassImage& layer,
                                                 const Softening& softening, const PixelRect& target,
                                                 Point offset) {
    const auto& [spread, gain, kernel, size, spread_error, blur_error] = softening;
    const PixelRect all = TRY(spread_rect(layer.rect, softening));
    PixelRect seen = TRY(blurred_rect(all, softening));
    // The target reads at its own position minus the offset, so the area shifts the opposite way.
    // With an offset of 6 to the right, the left side grows by 7 and the right side by -5, which
    // includes one texel for reading in between.
    const auto read = irect_outset(target, int64_t(std::ceil(offset.x)) + 1, int64_t(std::ceil(offset.y)) + 1,
                                   1 - int64_t(std::floor(offset.x)), 1 - int64_t(std::floor(offset.y)));
    // If that area cannot be represented, the whole silhouette is drawn, which is larger but still
    // correct.
    if (read) seen = irect_intersection(seen, *read);

    PassImage shape = layer;
    // Without a morph the layer reaches the blur with its colours, so callers may rely on alpha
    // alone.
    if (!seen.empty() && (spread != 0 || gain != 1)) {
        // Limits the morph to what the blur reads around the visible part.
        const PixelRect part = blur_reads(all, seen, kernel, EdgeRule::Transparent, size, size);
        shape = TRY(morph_silhouette(run, layer, all, part, spread, gain));
    }
    return blur_region(run, shape, seen, kernel, EdgeRule::Transparent, size, size);
}

Point read_offset(const EffectParams& params, double scale) {
    const double angle = params.number("direction") * radians_per_degree;
    // Y points down, hence the minus: 0° gives (0, -distance) and 90° gives (distance, 0), apart
    // from a tiny rounding error in the cosine.
    return Point{std::sin(angle), -std::cos(angle)} * (params.number("distance") * scale);
}

Result<PassImage, EffectError> morph_silhouette(PassContext& run, const PassImage& layer,
                                                const PixelRect& all, const PixelRect& seen, double distance,
                                                float gain) {
    const int steps = count_steps(distance);
    const double length = std::abs(distance) / steps;
    const std::vector<float> taps = build_taps(length);

    // Steps in whole texels deviate slightly from the straight way.
    constexpr double astray = 2 * morph_block;
    // When growing, coverage that matters travels from the layer to the visible part, so the rest
    // can be left out. When shrinking, the whole area is kept.
    const PixelRect ways = distance > 0 ? straight_ways(layer.rect, seen, astray, astray, all) : all;
    const double reach = std::ceil(length);
    std::vector<PixelRect> targets(steps, seen);
    // Goes backwards from the visible part. With three steps of 5 texels, the second target is 5
    // texels wider on each side and the first one 10, unless the ways end earlier.
    for (int i = steps - 1; i > 0; --i) targets[i - 1] = cut_to_reach(targets[i], reach, reach, ways);
    MorphParams params = {gain, distance < 0, int32_t(taps.size() / 3)};
    PassImage shape = layer;
    for (const PixelRect& target : targets) {
        shape = TRY(morph_step(run, shape, target, params, taps));
        // The gain belongs to the layer's own alpha. Left in place, it would also multiply the
        // half-covered edge that each step produces.
        params.gain = 1;
    }
    return shape;
}

}  // namespace stage
