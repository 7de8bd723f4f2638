/*
 * Turns a picture into blocks of one colour by shrinking it to one texel per block and then
 * expanding those texels over the output. Small blocks are averaged in one pass, large ones first
 * along x and then along y. In between, blocks are counted from the input's own corner, and the
 * last pass brings the result back to the layer's coordinates.
 */
#include <algorithm>
#include <cmath>

#include "stage-fx/effects/effects.h"
#include "stage-fx/loops/params.h"
#include "stage-fx/shaders/mosaic.wgsl.h"

namespace stage {
namespace {

// Blocks with longer sides are averaged along x and then along y: a few large blocks would leave most of a
// GPU idle.
constexpr int32_t longest_loop = 16;

// At least 1, so that dividing by the side is defined. A size of 5 at scale 0.25 rounds to 1, and
// then the picture passes through.
int32_t block_side(const EffectParams& params, const EffectContext& context) {
    return int32_t(std::max(std::round(params.number("block_size") * context.scale), 1.0));
}

Result<EffectPlan, EffectError> plan(const EffectParams& params, const PixelRect& input,
                                     const EffectContext& context) {
    return EffectPlan{.output = input, .pass_through = block_side(params, context) == 1};
}

// The blocks that contain texels from `begin` to `end`.
struct Blocks {
    int32_t first;
    uint32_t count;
};
// `end` lies just past the last texel and is rounded up. Texels 20 to 50 with side 16 give first 1
// and count 3. `begin` mustn't be negative, as integer division rounds towards zero.
Blocks blocks_of(int64_t begin, int64_t end, int32_t side) {
    const auto first = int32_t(begin / side);
    return {first, uint32_t((end + side - 1) / side - first)};
}

Result<PassImage, EffectError> average(PassContext& run, const PassImage& input, const PixelRect& target,
                                       int32_t x, int32_t y) {
    return record_effect_pass(run, target,
                              {.shader = "mosaic",
                               .source = shaders::mosaic,
                               .entry = "average",
                               .inputs = {input},
                               .params = pack(MosaicParams{x, y, 0, 0}),
                               .loop = &PassLoops::average});
}

Result<PassImage, EffectError> record(PassContext& run, const PassImage& input, const EffectParams& params,
                                      const EffectPlan& plan) {
    const int32_t side = block_side(params, run.context);
    const PixelRect& in = input.rect;
    const PixelRect& out = plan.output;
    // Only draws the visible blocks, which are counted from the picture's own corner.
    const Blocks x = blocks_of(int64_t(out.x) - in.x, out.right() - in.x, side);
    const Blocks y = blocks_of(int64_t(out.y) - in.y, out.bottom() - in.y, side);

    // Same image under its old id, but with its corner at the origin, so that block n begins at n
    // * side.
    PassImage blocks = {input.id, {0, 0, in.width, in.height}};
    int32_t across = side;
    if (side > longest_loop) {
        const int32_t top = y.first * side;
        // The last block may stick out below the picture: 3 blocks of 32 ask for 96 rows, but a
        // height of 80 leaves 80.
        const uint32_t height = std::min(y.count * uint32_t(side), in.height - uint32_t(top));
        blocks = TRY(average(run, blocks, {x.first, top, x.count, height}, side, 1));
        // Each block is now a single texel wide, so the second pass averages only along y.
        across = 1;
    }
    blocks = TRY(average(run, blocks, {x.first, y.first, x.count, y.count}, across, side));
    return record_effect_pass(run, out,
                              {.shader = "mosaic",
                               .source = shaders::mosaic,
                               .entry = "expand_blocks",
                               .inputs = {blocks},
                               .params = pack(MosaicParams{side, side, in.x, in.y}),
                               .loop = &PassLoops::expand_blocks});
}

}  // namespace

const BuiltinEffect mosaic_effect = {"mosaic", plan, record};

}  // namespace stage
