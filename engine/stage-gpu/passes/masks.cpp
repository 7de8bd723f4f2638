/*
 * Records the passes that feather masks, combine them and apply them to a layer. Feathering works
 * along one axis per call, so a caller needs two calls for both directions, and wide blurs also
 * read copies reduced along that axis. Mask passes write R16Float, while an incoming mask may have
 * another format, which the `alpha` flag tells the shader. Nothing is submitted here. The weight
 * table is computed once and its buffer stays in the device's pool.
 */
#include "stage-gpu/passes/masks.h"

#include <cmath>

#include "stage-gpu/pool.h"
#include "stage-gpu/shaders/masks.wgsl.h"

namespace stage {
namespace {

struct MaskStep {
    int32_t x = 0, y = 0;
};
// Shared by all entry points of the shader and copied as raw bytes, 32 in total. The meaning of
// `op` depends on the entry: a combine mode, or whether feathering has a texture of widths.
struct MaskParams {
    MaskStep step;
    uint32_t op = 0;
    int32_t radius = 0;
    float value = 0;
    uint32_t alpha = 0, invert = 0, initial = 0;
};

constexpr int max_radius = 190;  // for a feather of 512 pixels
// A radius of 12 uses the mask alone, 13 adds the copy reduced to a quarter, and 49 the one
// reduced to a sixteenth.
constexpr int reduce_above = 12, reduce_twice_above = 48;

// Rounds to the nearest whole number: a feather of 1 gives 0, 2 gives 1 and 512 gives 189.
int feather_radius(float feather) {
    return int(std::floor(0.37f * feather + 0.5f));
}

Result<StageTexture, GpuResourceError> mask_pass(GpuCommands& commands, std::string_view entry,
                                                 const StageTexture& mask, uint32_t width, uint32_t height,
                                                 MaskParams params, std::initializer_list<GpuBinding> more) {
    // Set here from the mask itself, so callers of mask_pass needn't fill it in.
    params.alpha = mask->format != WGPUTextureFormat_R16Float;
    const bool reduced = width != mask->width || height != mask->height;
    return draw_texture(commands,
                        {reduced ? "mask quarter" : "mask coverage", shaders::masks, entry, width, height,
                         WGPUTextureFormat_R16Float},
                        bytes_of(params), more);
}

Result<StageTexture, GpuResourceError> reduce_mask(GpuCommands& commands, const StageTexture& mask,
                                                   bool vertical) {
    // Rounds up so that the last texels aren't lost: 10 becomes 3. The other side is unchanged.
    const uint32_t width = vertical ? mask->width : (mask->width + 3) / 4;
    const uint32_t height = vertical ? (mask->height + 3) / 4 : mask->height;
    return mask_pass(commands, "reduce_mask", mask, width, height, {.step = {!vertical, vertical}}, {mask});
}

// The cumulative weights of a normal distribution from -3 to 3 standard deviations, for each radius. Row r
// has 6r + 2 entries and starts at 3r² - r.
std::vector<float> cumulative_weights() {
    std::vector<float> table{0, 1};
    for (int r = 1; r <= max_radius; ++r) {
        std::vector<double> sums{0};
        for (int i = -3 * r; i <= 3 * r; ++i)
            sums.push_back(sums.back() + std::exp(-0.5 * i * i / (double(r) * r)));
        // Dividing by the total makes each row end at exactly 1. For radius 1 the row has 8
        // entries and starts at index 2.
        for (double sum : sums) table.push_back(float(sum / sums.back()));
    }
    return table;
}

Result<GpuBuffer, GpuResourceError> mask_weights(StageGpu& gpu) {
    GpuBuffer& kept = gpu.pool->mask_weights;
    if (!kept.buffer) {
        static const std::vector<float> table = cumulative_weights();
        // If this fails, `kept` stays empty and the next call tries again.
        kept = TRY(create_stage_params_buffer(gpu, std::as_bytes(std::span(table)), WGPUBufferUsage_Storage));
    }
    return kept;
}

}  // namespace

Result<StageTexture, GpuResourceError> feather_mask(GpuCommands& commands, const StageTexture& mask,
                                                    bool vertical, float feather,
                                                    const StageTexture& widths) {
    // The radius selects a row of the table, so it must not exceed max_radius; the caller has to
    // limit the feather accordingly.
    const int radius = feather_radius(feather);
    if (radius == 0) return mask;
    // Every binding needs a texture, so levels that aren't made are filled with the mask itself,
    // as is `widths` when it is null.
    StageTexture four = mask, sixteen = mask;
    if (radius > reduce_above) four = TRY(reduce_mask(commands, mask, vertical));
    if (radius > reduce_twice_above) sixteen = TRY(reduce_mask(commands, four, vertical));
    const MaskParams params{
        .step = {!vertical, vertical}, .op = widths ? 4u : 1u, .radius = radius, .value = feather};
    const GpuBuffer weights = TRY(mask_weights(commands.gpu));
    return mask_pass(commands, "feather_mask", mask, mask->width, mask->height, params,
                     {mask, widths ? widths : mask, four, sixteen, weights});
}

Result<StageTexture, GpuResourceError> combine_mask(GpuCommands& commands, const StageTexture& mask,
                                                    const StageTexture& so_far, MaskCombine mode,
                                                    float opacity, bool inverted) {
    // Without an earlier result `initial` is 1, and the mask is bound twice only to fill the
    // second place.
    const MaskParams params{
        .step = {}, .op = uint32_t(mode), .value = opacity, .invert = inverted, .initial = !so_far};
    return mask_pass(commands, "combine_mask", mask, mask->width, mask->height, params,
                     {mask, so_far ? so_far : mask});
}

Result<StageTexture, GpuResourceError> apply_mask(GpuCommands& commands, const StageTexture& layer,
                                                  const StageTexture& mask) {
    TRY(check_texture_format_usage(*layer, WGPUTextureFormat_RGBA16Float));
    const MaskParams params{.step = {}, .alpha = mask->format != WGPUTextureFormat_R16Float};
    // Draws directly instead of through mask_pass, because the result has the size of the layer
    // and isn't a mask.
    return draw_texture(commands, {"masked layer", shaders::masks, "apply_mask", layer->width, layer->height},
                        bytes_of(params), {mask, layer});
}

}  // namespace stage
