/*
 * Scatters coloured dots over a layer in one pass. Density becomes a limit on a 32-bit scale, and
 * the dot colours are rounded to bytes and converted to the working space beforehand. The cell
 * tables and the 256 converted byte values share one list of weights, while seed, grid and blend
 * mode travel in the parameter block.
 */
#include <algorithm>
#include <array>
#include <cmath>

#include "stage-fx/effects/cells.h"
#include "stage-fx/effects/effects.h"
#include "stage-fx/loops/params.h"
#include "stage-fx/shaders/cells.wgsl.h"
#include "stage-fx/shaders/design_blend.wgsl.h"
#include "stage-fx/shaders/noise.wgsl.h"

namespace stage {
namespace {

// The 256 values of a colour byte, converted to the space in which dots are drawn.
using ByteValues = std::array<float, 256>;
ByteValues byte_values(bool gamma) {
    ByteValues values;
    for (size_t i = 0; i < values.size(); ++i)
        values[i] = gamma ? float(i / 255.0) : float(srgb_to_linear(i / 255.0));
    return values;
}

// Rounds to the nearest byte after clamping, with halves going up: 0.5 becomes 127.5 and then 128.
uint8_t to_byte(double value) {
    return uint8_t(std::floor(std::clamp(value, 0.0, 1.0) * 255 + 0.5));
}

// The colour is looked up by byte and multiplied by its alpha, which is rounded to a byte as well:
// an alpha of 0.5 counts as 128 / 255, about 0.502.
Vec4 dot_color(Rgba color, const ByteValues& values) {
    const float a = to_byte(color.a) / 255.0f;
    return {a * values[to_byte(color.r)], a * values[to_byte(color.g)], a * values[to_byte(color.b)], a};
}

Result<EffectPlan, EffectError> plan(const EffectParams& params, const PixelRect& input,
                                     const EffectContext&) {
    return EffectPlan{.output = input, .pass_through = !(params.number("density") > 0), .reads = 0};
}

Result<PassImage, EffectError> record(PassContext& run, const PassImage& input, const EffectParams& params,
                                      const EffectPlan& plan) {
    // The three texts form one WGSL module, joined on the first call and kept for later ones.
    static const std::string source =
        std::string(shaders::noise) + std::string(shaders::cells) + std::string(shaders::design_blend);
    const ByteValues values = byte_values(params.gamma || params.text("space") == "gamma");
    const std::string_view kind = params.text("noise_type");
    // Density 0.5 gives 2147483648, and rounding up keeps even the tiniest density at 1 or more.
    // Full density gives 2 to the power of 32, which doesn't fit into uint32_t, so it is passed as
    // the flag `all` with a limit of 0.
    const double limit = std::ceil(std::clamp(params.number("density"), 0.0, 1.0) * 4294967296.0);
    const bool all = limit >= 4294967296.0;
    const CellGrid grid = cell_grid(params, run.context.scale);
    const NoiseParams block = {.seed = cell_seed(params),
                               .kind = kind == "duo"     ? 1u
                                       : kind == "multi" ? 2u
                                                         : 0u,
                               .limit = all ? 0 : uint32_t(limit),
                               .all = all,
                               .multi_alpha = to_byte(params.number("opacity")) / 255.0f,
                               .mode = design_blend_index(params.text("blend_mode")),
                               .color = dot_color(params.color("color"), values),
                               .second = dot_color(params.color("secondary_color"), values),
                               .grid_x = grid.x,
                               .grid_y = grid.y};
    // The tables are made for plan.output, the same rectangle that the pass draws. The byte values
    // go last and are the same ones used for the dot colours, so table and colours agree on the
    // space.
    std::vector<float> weights = cell_tables(params, plan.output, run.context.scale);
    weights.insert(weights.end(), values.begin(), values.end());
    return record_effect_pass(run, plan.output,
                              {.shader = "noise",
                               .source = source,
                               .entry = "noise",
                               .inputs = {input},
                               .params = pack(block),
                               .weights = std::move(weights),
                               .loop = &PassLoops::noise});
}

}  // namespace

const BuiltinEffect noise_effect = {"noise", plan, record};

}  // namespace stage
