/*
 * Plans and records one pass that draws the input with a pattern of cells, whose grid, seed and
 * tables come from the parameters. plan chooses the output rectangle and how far the pass reads
 * into the input. record sizes the cell tables by that rectangle, so it needs the plan made for
 * the same parameters and scale.
 */
#include <cmath>

#include "stage-fx/effects/cells.h"
#include "stage-fx/effects/effects.h"
#include "stage-fx/loops/params.h"
#include "stage-fx/shaders/cells.wgsl.h"
#include "stage-fx/shaders/texture.wgsl.h"

namespace stage {
namespace {

Result<EffectPlan, EffectError> plan(const EffectParams& params, const PixelRect& input,
                                     const EffectContext& context) {
    const double radius = params.number("radius") * context.scale;
    const double reach = std::ceil(radius);
    // The negated test also takes NaN as no effect. A clipped texture keeps the input's rectangle,
    // though it reads just as far.
    if (!(radius > 0) || params.flag("clip_to_shape"))
        return EffectPlan{.output = input, .pass_through = !(radius > 0), .reads = reach + 1};
    // A radius of 4.2 texels grows the output by 5 and reads 6.
    return EffectPlan{.output = TRY(grow(input, reach, reach, "결과 사각형이 너무 크다")),
                      .reads = reach + 1};
}

Result<PassImage, EffectError> record(PassContext& run, const PassImage& input, const EffectParams& params,
                                      const EffectPlan& plan) {
    // Joined only once, at the first call, since the text is the same for every run.
    static const std::string source = std::string(shaders::texture) + std::string(shaders::cells);
    const double scale = run.context.scale;
    const CellGrid grid = cell_grid(params, scale);
    std::vector<float> cells = cell_tables(params, plan.output, scale);
    cells.resize(cells.size() + 16);  // loops read several at a time
    const TextureParams block = {.seed = cell_seed(params),
                                 .clip = params.flag("clip_to_shape"),
                                 .radius = float(params.number("radius") * scale),
                                 .gain = float(params.number("silhouette_gain")),
                                 .axes = grid.axes,
                                 .grid_x = grid.x,
                                 .grid_y = grid.y};
    return record_effect_pass(run, plan.output,
                              {.shader = "texture",
                               .source = source,
                               .entry = "texture",
                               .inputs = {input},
                               .params = pack(block),
                               .weights = std::move(cells),
                               .loop = &PassLoops::texture});
}

}  // namespace

const BuiltinEffect texture_effect = {"texture", plan, record};

}  // namespace stage
