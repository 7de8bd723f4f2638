// Combines layers in passes on the GPU.
#include "base/message.h"
#include "stage-gpu/canvas/batches.h"
#include "stage-gpu/canvas/blend.h"
#include "stage-gpu/canvas/executor.h"
#include "stage-gpu/fullscreen.h"
#include "stage-gpu/shaders/adjust.wgsl.h"
#include "stage-gpu/shaders/canvas.wgsl.h"
#include "stage-gpu/shaders/encode.wgsl.h"
#include "stage-gpu/shaders/fill.wgsl.h"
#include "stage-gpu/shaders/matte.wgsl.h"
#include "stage-gpu/shaders/texels.wgsl.h"

namespace stage {
namespace {

using Made = CanvasExecutor::Made;

// Both variants are joined once, on the first call, and kept in static strings. The returned view
// points into them, so it stays valid for later calls.
std::string_view canvas_shader(bool all_modes) {
    auto join = [](bool all) {
        return std::string(shaders::texels) + std::string(shaders::canvas) + std::string(blend_shader(all));
    };
    static const std::string plain = join(false), modes = join(true);
    return all_modes ? modes : plain;
}

WGPUColor clear_color(const std::array<float, 4>& c) {
    return {c[0], c[1], c[2], c[3]};
}

// Two textures that take turns: after each batch, either its area is copied back or the textures are swapped.
struct Turns {
    // current holds the canvas as finished so far, and other receives the next batch. A texture
    // can't be sampled and drawn into in the same pass, so two are needed.
    StageTexture current, other;
};

// Records one pass. Its draws sample turns.current and write to turns.other, so no draw sees the
// result of another draw in the same batch. The first batch has nothing beneath it and goes
// straight into turns.current.
Result<void, GpuResourceError> record_batch(GpuCommands& commands, const CanvasPlan& plan,
                                            const CanvasBatch& batch, bool first, const Turns& turns) {
    // The canvas pixel that lands on (0, 0) of the target. A batch that is neither first nor in
    // place is shifted to the corner of the scratch texture: with bounds at x = 300, a scissor at
    // x = 320 is drawn at x = 20.
    const CanvasRect origin = first || batch.in_place ? CanvasRect{} : batch.bounds;
    std::vector<GpuDraw> draws;
    for (size_t i : batch.draws) {
        const CanvasDraw& draw = plan.draws[i];
        StageTexture source = TRY(draw.picture.texture(commands.gpu));
        const GpuPipeline* pipeline = TRY(fullscreen_pipeline(commands.gpu, canvas_shader(draw.all_modes),
                                                              draw.moved_only ? "translate" : "compose"));
        CanvasParams params = draw.params;
        // Only 0 becomes 1. The copy of the base canvas arrives with 2 and must keep it.
        if (first && params.first == 0) params.first = 1;
        params.origin[0] = origin.x;
        params.origin[1] = origin.y;
        // The first batch reads no backdrop, but the binding needs some texture.
        const GpuBinding bindings[] = {TRY(commands.parameters(bytes_of(params))), source,
                                       first ? source : turns.current};
        // These subtractions are unsigned, so the batch bounds must start at or before the scissor
        // of each of its draws, or the result wraps round.
        draws.push_back({pipeline,
                         TRY(create_bind_group(commands, pipeline->layout, bindings)),
                         {draw.scissor.x - origin.x, draw.scissor.y - origin.y, draw.scissor.width,
                          draw.scissor.height}});
    }
    // The first pass starts from the background colour. Later ones start from zeros, and only the
    // drawn areas are taken over from them.
    record_pass(commands, first ? turns.current : turns.other,
                first ? clear_color(plan.background) : WGPUColor{}, draws);
    return {};
}

// Copies the rest of the canvas around a large layer that was drawn straight into the other texture.
void copy_surroundings(GpuCommands& commands, const CanvasRect& r, const Turns& turns) {
    // The four strips surround r without overlapping. On a 100×80 canvas with r at (10, 20), sized
    // 50×30, they are 100×20 above, 100×30 below, 10×30 on the left and 40×30 on the right. A
    // strip is empty where r touches the edge, and is skipped.
    const uint32_t width = turns.current->width, height = turns.current->height;
    const uint32_t right = r.x + r.width, bottom = r.y + r.height;
    const CanvasRect strips[] = {{0, 0, width, r.y},
                                 {0, bottom, width, height - bottom},
                                 {0, r.y, r.x, r.height},
                                 {right, r.y, width - right, r.height}};
    for (const CanvasRect& s : strips)
        if (s.width > 0 && s.height > 0)
            commands.copy(turns.current, {s.x, s.y}, turns.other, {s.x, s.y}, s.width, s.height);
}

// Large enough for every batch but the first.
Result<StageTexture, GpuResourceError> create_scratch(StageGpu& gpu, const CanvasPlan& plan,
                                                      std::span<const CanvasBatch> batches) {
    // Takes the largest width and the largest height separately: batches of 300×100 and 120×400
    // need 300×400. One in-place batch raises this to the canvas size, because the scratch then
    // becomes the canvas itself. There must be at least one batch, or subspan(1) would be out of
    // range.
    uint32_t width = 0, height = 0;
    for (const CanvasBatch& batch : batches.subspan(1)) {
        width = std::max(width, batch.in_place ? plan.width : batch.bounds.width);
        height = std::max(height, batch.in_place ? plan.height : batch.bounds.height);
    }
    // There is no batch after the first, so nothing will use the scratch texture.
    if (width == 0) return StageTexture();
    return create_stage_texture(gpu, "layer scratch", width, height);
}

// Groups the draws into batches, records them in order and submits them together. Through each
// step turns.current stays the complete canvas, which the next batch reads as its backdrop.
Made render_canvas_batches(const Compositor& compositor, const CanvasPlan& plan) {
    StageGpu& gpu = *compositor.gpu;
    std::vector<CanvasRect> scissors;
    for (const CanvasDraw& draw : plan.draws) scissors.push_back(draw.scissor);
    const std::vector<CanvasBatch> batches = batch_draws(scissors, plan.width, plan.height);

    GpuCommands commands(gpu);
    Turns turns{TRY(create_stage_texture(gpu, "canvas", plan.width, plan.height)), {}};
    // Without draws a pass is still needed, since it is what fills the canvas with the background.
    if (batches.empty())
        record_pass(commands, turns.current, clear_color(plan.background), {});
    else
        turns.other = TRY(create_scratch(gpu, plan, batches));
    for (size_t i = 0; i < batches.size(); ++i) {
        const CanvasBatch& batch = batches[i];
        TRY(record_batch(commands, plan, batch, i == 0, turns));
        if (i == 0) continue;
        if (batch.in_place) {
            // The copy must come before the swap: it reads the old canvas from current and
            // completes the new one in other.
            copy_surroundings(commands, batch.bounds, turns);
            std::swap(turns.current, turns.other);
            continue;
        }
        // Only the scissors are copied back, not the whole bounds, because the gaps between them
        // hold cleared pixels that would erase the canvas.
        for (size_t draw : batch.draws) {
            const CanvasRect& s = scissors[draw];
            commands.copy(turns.other, {s.x - batch.bounds.x, s.y - batch.bounds.y}, turns.current,
                          {s.x, s.y}, s.width, s.height);
        }
    }
    TRY(commands.submit());
    return Picture(turns.current, compositor.working());
}

// The colour stops go into a buffer of their own, separate from the fixed block of parameters, as
// their number varies with the plan.
Made draw_fill(const Compositor& compositor, const FillPlan& plan) {
    GpuCommands commands(*compositor.gpu);
    GpuBuffer stops = TRY(commands.parameters(std::as_bytes(std::span(plan.stops))));
    StageTexture filled = TRY(draw_texture(commands, {"fill", shaders::fill, "fill", plan.width, plan.height},
                                           bytes_of(plan.params), {stops}));
    TRY(commands.submit());
    return Picture(filled, compositor.working());
}

// Applies the mattes one after another, each pass reading the result of the one before. Without
// mattes, the picture returned holds the source's own texture.
Made multiply_mattes(const Compositor& compositor, const Picture& source,
                     std::span<const TrackMatte> mattes) {
    StageGpu& gpu = *compositor.gpu;
    GpuCommands commands(gpu);
    const GpuPipeline* pipeline = TRY(fullscreen_pipeline(gpu, shaders::matte, "matte"));
    StageTexture current = TRY(source.texture(gpu)), outputs[2];
    for (size_t i = 0; i < mattes.size(); ++i) {
        // Two outputs are enough for any number of mattes. Three mattes write to 0, 1 and 0 again;
        // the third reads output 1, so it never writes to the texture it samples.
        StageTexture& output = outputs[i % 2];
        if (!output) output = TRY(create_stage_texture(gpu, "track matte", source.width(), source.height()));
        const MatteMode mode = mattes[i].mode;
        // The first number tells luma from alpha and the second asks for inversion. The comparison
        // relies on the luma modes coming after the alpha modes in MatteMode.
        const uint32_t block[] = {mode >= MatteMode::Luma,
                                  mode == MatteMode::AlphaInverted || mode == MatteMode::LumaInverted, 0, 0};
        const StageTexture matte = TRY(mattes[i].picture.texture(gpu));
        TRY(run_fullscreen_pass(commands, *pipeline, output, bytes_of(block), {current, matte}));
        current = output;
    }
    TRY(commands.submit());
    return Picture(current, source.representation());
}

// Draws into an 8-bit texture. The same premul value goes to the shader and picks the
// representation of the result, so that the label matches the request.
Made encode(const Compositor& compositor, const Picture& source, const EncodeParams& params) {
    GpuCommands commands(*compositor.gpu);
    StageTexture encoded = TRY(draw_texture(
        commands,
        {"sRGB", shaders::encode, "encode", source.width(), source.height(), WGPUTextureFormat_RGBA8Unorm},
        bytes_of(params), {TRY(source.texture(commands.gpu))}));
    TRY(commands.submit());
    return Picture(encoded,
                   params.premul > 0 ? PixelRepresentation::SrgbPremul8 : PixelRepresentation::SrgbStraight8);
}

Made adjust(const Compositor& compositor, const Picture& original, const Picture& processed,
            const Picture& layer, float opacity) {
    StageGpu& gpu = *compositor.gpu;
    GpuCommands commands(gpu);
    // The opacity is padded to four floats, a 16-byte block.
    const float amount[] = {opacity, 0, 0, 0};
    const StageTexture before = TRY(original.texture(gpu)), after = TRY(processed.texture(gpu)),
                       cover = TRY(layer.texture(gpu));
    StageTexture adjusted = TRY(
        draw_texture(commands, {"adjustment", shaders::adjust, "adjust", original.width(), original.height()},
                     bytes_of(amount), {before, after, cover}));
    TRY(commands.submit());
    return Picture(adjusted, original.representation());
}

}  // namespace

// The entries are matched by position, so their order must follow the fields of CanvasExecutor.
const CanvasExecutor canvas_on_gpu{render_canvas_batches, draw_fill,     multiply_mattes, encode, adjust,
                                   project_on_gpu,        finish_on_gpu, average_on_gpu};

}  // namespace stage
