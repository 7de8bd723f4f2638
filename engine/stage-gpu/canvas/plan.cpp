// Checks the layers and turns each into a draw: which pixels it covers, where it reads, how it blends.
#include <algorithm>
#include <cmath>

#include "base/message.h"
#include "base/text/debug_text.h"
#include "stage-gpu/canvas/blend.h"
#include "stage-gpu/canvas/executor.h"
#include "stage-gpu/check.h"

namespace stage {
namespace {

using Invalid = GpuResourceError::Invalid;

// Rounded to a half float, so that the GPU's clear colour and the shader's background agree.
float round_to_half(double v) {
    // A half float has 11 significant bits, so the distance between neighbours is 2^(e-11), and
    // never less than 2^-24 for tiny values. For 0.1, e is -3 and the step is 1/16384; 1638.4
    // steps round to 1638, which gives about 0.099976. Zero stays zero.
    int e;
    std::frexp(v, &e);
    double step = std::ldexp(1, std::max(e - 11, -24));
    return float(std::nearbyint(v / step) * step);
}

// Premultiplies the colour, after converting it to linear light unless the compositor works in
// gamma. Alpha itself is never converted. The product is rounded, not its factors, since the
// product is what gets stored.
std::array<float, 4> working_background(const Rgba& color, bool gamma) {
    auto part = [&](float c) { return round_to_half((gamma ? c : srgb_to_linear(c)) * color.a); };
    return {part(color.r), part(color.g), part(color.b), round_to_half(color.a)};
}

// Runs for each layer, even one that is later skipped as invisible, so a mistake doesn't stay
// hidden until the layer appears.
Result<void, GpuResourceError> check_layer(const CanvasLayer& layer, float strength) {
    if (strength != 0 && layer.blend != BlendMode::Normal)
        return fail(Invalid{fill("추가 세기 {}는 Normal에서만 쓸 수 있다. 입력 모드는 {}", strength,
                                 fmt_blend_mode_debug(layer.blend))});
    TRY(check_picture(layer.picture, texture_format_of(layer.picture.representation())));
    if (layer.width != layer.picture.width() || layer.height != layer.picture.height())
        return fail(Invalid{fill("레이어 크기 {}×{}가 텍스처 크기 {}×{}와 다르다", layer.width, layer.height,
                                 layer.picture.width(), layer.picture.height())});
    // Written as a negation so that NaN is refused too.
    if (!(layer.opacity >= 0 && layer.opacity <= 1))
        return fail(Invalid{fill("레이어 불투명도는 0~1이어야 한다. 입력값은 {}", layer.opacity)});
    return {};
}

// Sets the transform from canvas pixels back to layer pixels.
Result<void, GpuResourceError> invert_placement(const Affine& m, CanvasParams& params) {
    // A determinant of zero makes i infinite, and the finite check below then refuses the layer.
    // For a scale of 2 with an offset of (10, 20), i is 0.25 and the result is a scale of 0.5 with
    // an offset of (-5, -10), so canvas pixel (10, 20) reads layer pixel (0, 0).
    const double i = 1 / m.determinant();
    const double back[] = {
        m.d * i, -m.b * i, -m.c * i, m.a * i, (m.c * m.f - m.d * m.e) * i, (m.b * m.e - m.a * m.f) * i};
    for (int k = 0; k < 6; ++k) {
        // Checked after narrowing, because the shader gets floats and a finite double can be too
        // large for one.
        float value = float(back[k]);
        if (!std::isfinite(value))
            return fail(Invalid{fill("레이어 변환의 역행렬을 유한한 값으로 나타낼 수 없다. 입력 행렬은 {}",
                                     number_list({m.a, m.b, m.c, m.d, m.e, m.f}))});
        (k < 4 ? params.axes[k] : params.offset[k - 4]) = value;
    }
    return {};
}

// The canvas pixels that the layer can touch, or an empty area.
Result<CanvasRect, GpuResourceError> touched_pixels(const CanvasLayer& layer,
                                                    const CanvasSettings& settings) {
    // All four corners are needed, since after a rotation or mirroring any of them can be the
    // outermost.
    const double w = layer.width, h = layer.height;
    const Point corners[] = {layer.transform * Point{0, 0}, layer.transform * Point{w, 0},
                             layer.transform * Point{0, h}, layer.transform * Point{w, h}};
    Point low = corners[0], high = corners[0];
    for (const Point& corner : corners) {
        low = {std::min(low.x, corner.x), std::min(low.y, corner.y)};
        high = {std::max(high.x, corner.x), std::max(high.y, corner.y)};
    }
    if (!is_finite(low) || !is_finite(high))
        return fail(Invalid{fill("레이어 경계가 유한하지 않다. 계산된 경계는 {}",
                                 number_list({low.x, low.y, high.x, high.y}))});
    // A stencil also changes the pixels outside the layer, so it covers the whole canvas. The
    // finite check above still applies to it.
    if (is_stencil(layer.blend)) return CanvasRect{0, 0, settings.width, settings.height};
    // Clamps before the cast, because casting a negative or too large double to an unsigned
    // integer is undefined.
    auto within = [](double v, uint32_t size) { return uint32_t(std::clamp<double>(v, 0, size)); };
    // Rounds outwards so that partly covered pixels count. On a canvas 100 wide, a layer from -3.2
    // to 10.4 covers 0 to 11. One that lies wholly to the right gets 100 for both ends and counts
    // as empty.
    uint32_t x0 = within(std::floor(low.x), settings.width), x1 = within(std::ceil(high.x), settings.width);
    uint32_t y0 = within(std::floor(low.y), settings.height), y1 = within(std::ceil(high.y), settings.height);
    if (x0 >= x1 || y0 >= y1) return CanvasRect{};
    return CanvasRect{x0, y0, x1 - x0, y1 - y0};
}

// One sample per pixel if the layer is hardly reduced, otherwise one per source pixel, up to a limit.
float supersamples(float x, float y, bool final_quality) {
    // The step is how far the reading point moves in the layer for one canvas pixel. A step of 1.2
    // gives 1 sample, 1.3 gives 2, and 3.2 gives 4 in final quality but 2 otherwise.
    double step = std::hypot(double(x), double(y));
    return step <= 1.25 ? 1 : float(std::min(std::ceil(step), final_quality ? 4.0 : 2.0));
}

// Builds the draws in layer order, from the bottom up, with the base canvas first if there is one.
// The first invalid input ends the planning, so nothing is drawn from a partly valid list.
Result<CanvasPlan, GpuResourceError> plan_canvas(const Compositor& compositor, const CanvasSettings& settings,
                                                 std::span<const CanvasLayer> layers) {
    const BlendContext& blend = settings.blend;
    TRY(check_canvas_size(*compositor.gpu, settings.width, settings.height));
    if (!(blend.strength >= 0 && blend.strength <= 1))
        return fail(Invalid{fill("추가 세기는 0~1이어야 한다. 입력값은 {}", blend.strength)});
    TRY(check_color(settings.background));

    CanvasPlan plan{
        settings.width, settings.height, working_background(settings.background, compositor.gamma), {}};
    const CanvasRect whole{0, 0, settings.width, settings.height};
    if (settings.base) {
        CanvasDraw copy{.picture = settings.base, .params = {}, .scissor = whole};
        // Marks the copy of the base. When the first batch is recorded, only a 0 here is changed,
        // so this value survives.
        copy.params.first = 2;
        copy.moved_only = true;
        plan.draws.push_back(std::move(copy));
    }
    for (const CanvasLayer& layer : layers) {
        TRY(check_layer(layer, blend.strength));
        CanvasDraw draw{.picture = layer.picture, .params = {}, .scissor = {}};
        CanvasParams& p = draw.params;
        // Comes before the layer can be skipped, so that a transform without an inverse is
        // reported even at opacity 0.
        TRY(invert_placement(layer.transform, p));
        // A stencil clears the canvas even where it is invisible.
        if (layer.opacity == 0 && !is_stencil(layer.blend)) continue;
        draw.scissor = TRY(touched_pixels(layer, settings));
        if (draw.scissor.width == 0) continue;

        p.opacity = layer.opacity;
        p.mode = uint32_t(layer.blend);
        p.encoding = texel_encoding(layer.picture.representation(), compositor.gamma);
        // Each direction is sampled on its own: a layer squeezed to half its width but not its
        // height gets nx = 2 and ny = 1.
        p.nx = supersamples(p.axes[0], p.axes[1], settings.final_quality);
        p.ny = supersamples(p.axes[2], p.axes[3], settings.final_quality);
        p.seed = blend.seed;
        p.preserve = blend.preserve;
        // WGSL has no 64-bit integers, so the frame number is split, low half first. Frame 2^32 +
        // 5 becomes 5 and 1.
        p.frame[0] = uint32_t(blend.frame);
        p.frame[1] = uint32_t(blend.frame >> 32);
        p.strength = blend.strength;
        // x takes the low 16 bits and y the high ones, so x must stay below 65536. For (3, 2) the
        // value is 131075.
        p.corner = settings.x | uint32_t(settings.y) << 16;
        std::copy_n(plan.background.begin(), 4, p.bg);
        // Plain Normal layers get by with the smaller shader; anything else needs the one with all
        // modes.
        draw.all_modes = layer.blend != BlendMode::Normal || blend.preserve || blend.strength != 0;
        // Compared exactly, so even a tiny rotation or scale takes the general path. The offset
        // may be anything.
        draw.moved_only = p.axes[0] == 1 && p.axes[1] == 0 && p.axes[2] == 0 && p.axes[3] == 1;
        plan.draws.push_back(std::move(draw));
    }
    return plan;
}

}  // namespace

uint32_t texel_encoding(PixelRepresentation representation, bool gamma) {
    // Both tables are indexed by the value of PixelRepresentation, so a change to that enum must
    // be made at the same position in both.
    static constexpr uint32_t linear[] = {1, 2, 0, 6}, encoded[] = {3, 4, 5, 0};
    return (gamma ? encoded : linear)[size_t(representation)];
}

// Uses the CPU for a software adapter, where GPU passes would run on the processor anyway.
Compositor create_compositor(StageGpu& gpu) {
    return create_compositor(gpu, gpu.software);
}

// Keeps a plain pointer to the StageGpu, which must therefore outlive the compositor.
Compositor create_compositor(StageGpu& gpu, bool on_cpu) {
    return {&gpu, on_cpu ? &canvas_on_cpu : &canvas_on_gpu};
}

// The plan is finished before the executor is called, so the CPU and GPU executors both receive
// layers that were checked in the same way.
Result<Picture, GpuResourceError> composite_layer_onto_canvas(const Compositor& compositor,
                                                              const CanvasSettings& settings,
                                                              std::span<const CanvasLayer> layers) {
    return compositor.executor->canvas(compositor, TRY(plan_canvas(compositor, settings, layers)));
}

}  // namespace stage
