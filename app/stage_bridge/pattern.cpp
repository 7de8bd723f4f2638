/*
 * Draws a generated picture on the GPU, so that a viewer can be watched without a document.
 * render_test_pattern picks the size and fills the uniforms. draw_pattern then runs the shader
 * into a texture, passes that through the compositor as the only layer, encodes it and reads the
 * pixels back. The shader converts pixel positions to project units before it draws, so a smaller
 * draft shows the same layout as the full picture.
 */
#include "stage_bridge/pattern.h"

#include "stage-gpu/canvas/canvas.h"
#include "stage-gpu/fullscreen.h"
#include "stage-gpu/passes/encode.h"

namespace app {

using namespace stage;

namespace {

// pick.cpp and requests.cpp repeat this grid as plain numbers (0.0625 is 1/16, then 9.0 and {16,
// 9}). Change them together, or a click names the wrong cell.
constexpr uint32_t columns = 16, rows = 9;

// Has the same layout as in the shader.
struct PatternParams {
    // The size is that of the texture being drawn and the project is the full picture. Their
    // quotient is the shader's unit: 1920 / 960 makes one draft pixel cover 2 project pixels.
    float size[2], project[2];
    float frame, fps;
    float grid[2] = {columns, rows};
    float draft;
    // pattern_at in pick.cpp finds the bar with the same values, written there as 24 pixels to
    // each side and 0.5 turns per second.
    float bar_width = 48, bar_period = 2;  // in pixels and seconds
    // The other members fill 44 bytes. WGSL rounds the struct up to a multiple of 8, its largest
    // alignment, so this makes the C++ size 48 as well.
    float pad = 0;
};
static_assert(sizeof(PatternParams) == 48);

// Later elements are drawn over earlier ones.
constexpr std::string_view shader = R"wgsl(
struct Params {
    size: vec2f,
    project: vec2f,
    frame: f32,
    fps: f32,
    grid: vec2f,
    draft: f32,
    bar_width: f32,
    bar_period: f32,
    pad: f32,
}
@group(0) @binding(0) var<uniform> p: Params;

fn hsv(h: f32, s: f32, v: f32) -> vec3f {
    let q = abs(fract(h + vec3f(1.0, 2.0 / 3.0, 1.0 / 3.0)) * 6.0 - 3.0);
    return v * mix(vec3f(1.0), saturate(q - 1.0), s);
}

@fragment fn test_pattern(@builtin(position) at: vec4f) -> @location(0) vec4f {
    let unit = p.project / p.size;
    let q = at.xy * unit;
    let time = p.frame / p.fps;
    let cell_size = p.project / p.grid;
    let cell = floor(q / cell_size);
    var color = hsv((cell.y * p.grid.x + cell.x) / (p.grid.x * p.grid.y) + 0.05 * time, 0.55, 0.82);

    let inside = q - cell * cell_size;
    let border = min(inside, cell_size - inside);
    if min(border.x, border.y) < 2.0 * max(unit.x, 1.0) { color = vec3f(0.08); }

    let bar = fract(time / p.bar_period) * p.project.x;
    if q.x >= bar - p.bar_width / 2.0 && q.x < bar + p.bar_width / 2.0 { color = vec3f(1.0); }

    if q.y >= 12.0 && q.y < 36.0 && q.x >= 12.0 && q.x < 12.0 + 16.0 * 26.0 {
        let bit = 15u - u32((q.x - 12.0) / 26.0);
        color = select(vec3f(0.0), vec3f(1.0, 0.95, 0.2), ((u32(p.frame) >> bit) & 1u) == 1u);
    }

    if p.draft > 0.5 && p.project.x - q.x + q.y < 96.0 { color = vec3f(1.0, 0.5, 0.0); }
    return vec4f(color, 1.0);
}
)wgsl";

// Takes the same steps as real frames: draws on a canvas, encodes, and reads back.
Result<PixelBytes, GpuResourceError> draw_pattern(StageGpu& gpu, FrameSize size, const PatternParams& params,
                                                  bool final_quality) {
    GpuCommands commands(gpu);
    const StageTexture texture = TRY(draw_texture(commands,
                                                  {"stage2 test pattern", shader, "test_pattern", size.width,
                                                   size.height, WGPUTextureFormat_RGBA8Unorm},
                                                  bytes_of(params), {}));
    TRY(commands.submit("stage2 test pattern"));
    const Compositor compositor = create_compositor(gpu);
    const CanvasLayer layer = {.width = size.width,
                               .height = size.height,
                               .picture = Picture(texture, PixelRepresentation::SrgbStraight8)};
    const Picture canvas = TRY(composite_layer_onto_canvas(
        compositor, {.width = size.width, .height = size.height, .final_quality = final_quality},
        {&layer, 1}));
    // The inner TRY unwraps the encoded texture and the outer one the pixels read back from it, so
    // either failure leaves the function as an error.
    PixelBytes pixels = TRY(TRY(encode_output_texture(compositor, canvas, true, false, 0)).pixels(gpu));
    age_gpu_pool(gpu);
    return pixels;
}

}  // namespace

FrameSize pattern_draft_size(FrameSize size, float scale) {
    const double factor = std::clamp(double(scale), 0.1, 1.0);
    // Clearing the lowest bit rounds down to an even number: half of 270 is 135, which becomes
    // 134. The minimum of 2 is applied first, so a side can't become 0.
    const auto side = [factor](uint32_t full) { return std::max(uint32_t(full * factor), 2u) & ~1u; };
    return {side(size.width), side(size.height)};
}

StageResult<RenderedFrame> render_test_pattern(DrawingThreadState& state, int64_t frame, bool final_quality) {
    // Must succeed before state.gpu is dereferenced below. The renderer itself isn't needed.
    TRY(frame_renderer(state));
    const PlaybackInfo source = state.source();
    const FrameSize full = {source.width, source.height};
    const FrameSize size = final_quality ? full : pattern_draft_size(full, state.config.draft_scale);
    // The remainder keeps the frame within the 16 bits that the shader shows as squares, and small
    // enough for a float to hold exactly. Frame 65537 is drawn as 1, while the returned
    // RenderedFrame keeps the true number.
    const PatternParams params = {.size = {float(size.width), float(size.height)},
                                  .project = {float(full.width), float(full.height)},
                                  .frame = float(frame % 65536),
                                  .fps = float(source.fps.num()) / float(source.fps.den()),
                                  .draft = final_quality ? 0.f : 1.f};
    auto pixels = draw_pattern(*state.gpu, size, params, final_quality);
    if (!pixels) return fail(StageThreadError{fmt_gpu_resource_error(pixels.error())});
    return RenderedFrame{*std::move(pixels), size.width, size.height, frame};
}

}  // namespace app
