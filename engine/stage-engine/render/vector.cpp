/*
 * Paints vector draw lists into pictures and turns compositions into such lists. A list is checked
 * for balanced groups, moved by the layer's transform relative to the canvas's corner, and
 * painted, after which the result gets its position on the canvas back. Artboards take the
 * opposite way: they are drawn as layers and read back as bytes, so that the composed list can use
 * them like images.
 */
#include "stage-engine/render/vector.h"

#include <algorithm>
#include <cmath>

#include "base/match.h"
#include "base/message.h"
#include "base/text/debug_text.h"
#include "stage-core/limits.h"
#include "stage-engine/scene/drawing/composition.h"
#include "stage-engine/scene/drawing/drawing.h"
#include "stage-gpu/check.h"
#include "stage-gpu/passes/encode.h"

namespace stage {
namespace {

using Invalid = GpuResourceError::Invalid;

std::string affine_text(const Affine& m) {
    return debug_holder("Affine", number_list({m.a, m.b, m.c, m.d, m.e, m.f}), false);
}

// A blur with one radius stays one only if the transform scales both axes alike and keeps them at
// right angles. A quarter turn with scale 2 has columns (0, 2) and (-2, 0), so a sigma of 3
// becomes 6. Scaling by 2 and 1 is refused.
Result<float, GpuResourceError> scale_blur(float sigma, const Affine& m) {
    const double x = std::hypot(m.a, m.b), y = std::hypot(m.c, m.d), dot = m.a * m.c + m.b * m.d;
    // The limits grow with the scale, so large and small transforms are judged alike. The negated
    // form also refuses NaN, for which each comparison is false.
    if (!(std::abs(x - y) <= 1e-9 * x && std::abs(dot) <= 1e-9 * x * y))
        return fail(Invalid{fill("비등방 변환에서 단일 반경 흐림을 접을 수 없다. {}", affine_text(m))});
    // Checked after the conversion, since a finite double can overflow a float or shrink to zero.
    // A sigma of 0 is refused as well.
    const float scaled = float(sigma * x);
    if (!(std::isfinite(scaled) && scaled > 0))
        return fail(Invalid{fill("변환한 벡터 흐림 반경 {}이 잘못됐다", scaled)});
    return scaled;
}

// Pop doesn't say what it closes, so one count for all kinds of groups is enough. Push, Pop, Pop
// fails at the second Pop, and a lone Push fails at the end.
Result<void, GpuResourceError> check_groups(const DrawList& items) {
    size_t open = 0;
    for (const DrawItem& item : items) {
        const bool opens = match(
            item, [](const PushOpacity&) { return true; }, [](const PushBlend&) { return true; },
            [](const PushClip&) { return true; }, [](const PushBlur&) { return true; },
            [](const auto&) { return false; });
        if (opens) ++open;
        if (!std::holds_alternative<Pop>(item)) continue;
        if (open == 0) return fail(Invalid{"벡터 레이어에 여는 묶음 없는 Pop이 있다"});
        --open;
    }
    if (open > 0) return fail(Invalid{fill("벡터 레이어에 닫지 않은 묶음이 {}개 있다", open)});
    return {};
}

// Shape parts use the result like a still.
Result<RenderedArtboard, EngineError> render_artboard(FrameRenderer& renderer, const std::string& id,
                                                      const ContentPtr& artboard, uint32_t depth) {
    const FrameSize size = measure_layer_node(*artboard);
    const LayerCanvas canvas{.area = whole_area(size), .depth = depth};
    // A slot of its own that ends with this call, so the drawing isn't kept in it for later
    // frames.
    LayerSlot slot;
    const DrawnLayer drawn = TRY(draw_layer(renderer, canvas, {.content = artboard}, {}, slot));
    const Picture encoded = TRY(encode_output_texture(renderer.compositor, drawn.picture, false, false, 0));
    const PixelBytes pixels = TRY(encoded.pixels(*renderer.gpu));
    const uint8_t* first = pixels.get();
    // Copies the bytes, so that the artboard owns them independently of the picture they were read
    // from.
    return RenderedArtboard{id, std::make_shared<const std::vector<uint8_t>>(first, first + encoded.bytes()),
                            encoded.width(), encoded.height()};  // smaller if it was too large for a texture
}

}  // namespace

Result<DrawList, GpuResourceError> transform_draw_list(const DrawList& items, const Affine& transform) {
    TRY(check_groups(items));
    DrawList moved = items;
    // Sigmas are lengths and not points, so they are scaled here. The work is done on a copy, and
    // an error leaves the caller's list as it was.
    for (DrawItem& item : moved)
        if (auto* blur = std::get_if<PushBlur>(&item)) blur->sigma = TRY(scale_blur(blur->sigma, transform));
    transform_items(moved, transform);
    return moved;
}

Result<DrawnLayer, EngineError> paint_vectors(FrameRenderer& renderer, uint32_t width, uint32_t height,
                                              const DrawList& items, const std::optional<PixelRect>& wanted) {
    StageGpu& gpu = *renderer.gpu;
    const uint32_t largest = gpu.limits.maxTextureDimension2D;
    const auto memory = [&](size_t bytes) { return create_pixel_memory(gpu, bytes); };
    PaintedPart part =
        TRY(paint_draw_list_part(renderer.painter, items, width, height, largest, memory, wanted));
    // The painter returns only the part that it painted, which may be smaller than width × height.
    // If that is empty, the result has no picture, which isn't an error.
    if (part.area.empty()) return DrawnLayer{};
    return DrawnLayer{.picture = Picture(std::move(part.pixels), part.area.width, part.area.height,
                                         PixelRepresentation::SrgbPremul8),
                      .x = part.area.x,
                      .y = part.area.y};
}

Result<DrawnLayer, EngineError> render_vector_layer(FrameRenderer& renderer, const LayerCanvas& canvas,
                                                    const Affine& transform, const DrawList& items) {
    const auto& [x, y, width, height] = canvas.area;
    TRY(check_canvas_size(*renderer.gpu, width, height));
    // The inverse is checked too, because a tiny determinant that isn't zero can still make it
    // overflow.
    if (transform.determinant() == 0 || !is_finite(transform) || !is_finite(inverse(transform)))
        return fail(Invalid{fill("벡터 레이어의 변환을 역변환할 수 없다. {}", affine_text(transform))});
    // The layer's transform comes first, then the shift to the canvas's corner. With a canvas at
    // (100, 50), a point that lands on (130, 60) is painted at (30, 10).
    const DrawList placed =
        TRY(transform_draw_list(items, Affine::translate({-double(x), -double(y)}) * transform));
    auto drawn = paint_vectors(renderer, width, height, placed);
    if (!drawn)
        return fail(Invalid{fill("벡터 레이어를 최종 크기 {}×{}에 그리지 못했다. {}", width, height,
                                 fmt_engine_error(drawn.error()))});
    // Undoes the shift, so that the position counts from the same origin as the canvas's area.
    drawn->x += x, drawn->y += y;
    drawn->on_canvas = true;
    return drawn;
}

Result<DrawList, EngineError> evaluate_vector_content(FrameRenderer& renderer, const Composition& composition,
                                                      uint32_t depth) {
    std::vector<RenderedArtboard> artboards;
    // All artboards must be ready before the list is composed, and the first that fails ends the
    // evaluation.
    for (const auto& [id, artboard] : composition.artboards)
        artboards.push_back(TRY(render_artboard(renderer, id, artboard, depth)));
    return compose_draw_list(composition, artboards);
}

}  // namespace stage
