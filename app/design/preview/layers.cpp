/*
 * Draws items or ready layers to pixels, either with the vector painter or with the GPU engine.
 * render_design_layers takes the engine if a shown item lies in a group that mixes: LayerBuilder
 * then makes layers for render_engine_layers, otherwise a draw list for paint. Pattern tiles go
 * through the engine and, if their estimated work is too large, are drawn smaller and enlarged by
 * paint. These paths share the painter, the list and the engine in DrawingTools.
 */
#include "design/preview/layers.h"

#include <algorithm>
#include <numeric>

#include "base/message.h"
#include "base/parallel.h"
#include "curve/rect.h"
#include "design/preview/layer_builder.h"
#include "design/preview/vector_run.h"
#include "stage-engine/render/state.h"
#include "stage-gpu/device.h"
#include "stage-gpu/passes/encode.h"

namespace app::preview {

using namespace stage;

// An engine whose device is lost is replaced by a new one. If that fails, the lost engine stays in
// place, so the next call tries again. The pointer belongs to tools and ends with the engine it
// points to.
Drawn<FrameRenderer*> find_engine(DrawingTools& tools) {
    if (!tools.engine || gpu_loss(*tools.engine->gpu)) {
        auto gpu = create_stage_gpu();
        if (!gpu) return refuse(fmt_gpu_error(gpu.error()));
        tools.engine = create_frame_renderer(*std::move(gpu));
        // Ageing is left to age_memory, which runs once after a frame, however many pictures the
        // engine drew for it.
        tools.engine->ages_memory = false;
    }
    return tools.engine.get();
}

void age_memory(const DrawingTools& tools) {
    if (tools.engine) age_gpu_pool(*tools.engine->gpu);
}

bool is_idle(const DrawingTools& tools) {
    return !tools.engine || gpu_queue_empty(*tools.engine->gpu);
}

SharedBytes shared_bytes(const Pixels& pixels) {
    const uint8_t* bytes = pixels.bytes.get();
    return std::make_shared<const std::vector<uint8_t>>(bytes, bytes + pixels.byte_count());
}

// The bytes start undefined, so they have to be filled before anything is blended onto them.
// Widening to size_t first keeps the product from wrapping in 32 bits.
NewPixels::NewPixels(PictureSize s)
    : bytes(new uint8_t[size_t(s.width) * s.height * 4], std::default_delete<uint8_t[]>()), size(s) {}

namespace {

constexpr size_t rows_at_once = 64;

// Packs red into the lowest byte and alpha into the highest. Parts must lie between 0 and 1, or
// they spill into the next channel. Red with alpha 0.5 gives 0.5 * 255 + 0.5 = 128 for both, so
// 0x80000080.
uint32_t premultiplied(const Rgba& c) {
    const auto part = [](float v) { return uint32_t(v * 255 + 0.5f); };
    return part(c.r * c.a) | part(c.g * c.a) << 8 | part(c.b * c.a) << 16 | part(c.a) << 24;
}

// Divides by alpha, rounding to the nearest: 64 with alpha 128 becomes (64 * 255 + 64) / 128 =
// 128. Returning early for alpha 0 also avoids a division by zero.
uint32_t straight(uint32_t pixel) {
    const uint32_t alpha = pixel >> 24;
    if (alpha == 255 || alpha == 0) return pixel;
    const auto part = [&](int shift) {
        return std::min(((pixel >> shift & 255) * 255 + alpha / 2) / alpha, 255u) << shift;
    };
    return part(0) | part(8) | part(16) | alpha << 24;
}

Drawn<Pixels> paint(DrawingTools& tools, const DrawList& list, const Rgba& background, PictureSize size,
                    Finish finish) {
    NewPixels pixels(size);
    const uint32_t color = premultiplied(background);
    parallel_ranges(size.height, rows_at_once, [&](size_t begin, size_t end) {
        std::fill(pixels.row(uint32_t(begin)), pixels.row(uint32_t(end)), color);
    });
    const PixelTarget target = {pixels.bytes.get(), size.width, size.height, size_t(size.width) * 4};
    if (const auto painted = paint_pixels(tools.painter, list, target); !painted)
        return refuse(fmt_paint_error(painted.error()));
    // Has to follow the painting, which blends premultiplied colours. On an opaque background both
    // forms are the same, so the pass is skipped.
    if (background.a < 1 && !finish.premultiplied) {
        parallel_ranges(size.height, rows_at_once, [&](size_t begin, size_t end) {
            std::transform(pixels.row(uint32_t(begin)), pixels.row(uint32_t(end)),
                           pixels.row(uint32_t(begin)), straight);
        });
    }
    return std::move(pixels).done();
}

bool mixes(const CanvasItem& item) {
    return std::ranges::any_of(item.scopes, [](const GroupPtr& scope) { return scope->mixes; });
}

}  // namespace

Drawn<Pixels> render_engine_layers(DrawingTools& tools, std::vector<SceneLayer> layers,
                                   const Rgba& background, PictureSize size, Finish finish,
                                   std::string_view unread) {
    FrameSpec frame = {.background = background, .width = size.width, .height = size.height, .gamma = true};
    frame.transparent = background.a < 1;
    frame.final_quality = finish.final_quality;
    // An opaque background is left to the frame, and one with alpha 0 leaves nothing to draw.
    // Anything between becomes a layer of the full size below the others.
    if (frame.transparent && background.a > 0)
        layers.insert(layers.begin(),
                      wrap_layer_content({PaintContent{size.width, size.height, SolidFill{background}}}));
    FrameRenderer& engine = *TRY(find_engine(tools));
    // A lambda, so that a failure in any step returns here and the engine's layers are still
    // cleared below. It moves `layers` away and can run only once.
    const auto draw = [&]() -> Result<Picture, EngineError> {
        const Picture drawn = TRY(render_scene_frame(engine, TRY(make_scene(frame, std::move(layers)))));
        return TRY(encode_output_texture(engine.compositor, drawn, !finish.premultiplied, false, 0));
    };
    const auto drawn = draw();
    engine.layers = {};  // they are new in each frame, so nothing kept of them would be reused
    if (!drawn) return refuse(fmt_engine_error(drawn.error()));
    auto pixels = drawn->pixels(*engine.gpu);
    if (!pixels) return refuse(fill(unread, fmt_gpu_resource_error(pixels.error())));
    return Pixels{*std::move(pixels), size};
}

Drawn<Pixels> render_design_layers(DrawingTools& tools, const CanvasItems& items,
                                   std::span<const uint32_t> shown, const Rgba& background,
                                   const Affine& view, PictureSize size, Finish finish) {
    LayerBuilder builder(tools, items, finish.final_quality);
    if (std::ranges::any_of(shown, [&](uint32_t index) { return mixes(items.all[index]); })) {
        auto layers = TRY(builder.build(shown, {view, size}));
        return render_engine_layers(tools, std::move(layers), background, size, finish);
    }
    TRY(builder.build_list(tools.list, shown, {view, size}));
    return paint(tools, tools.list, background, size, finish);
}

// ---- Pictures of patterns

namespace {

// Estimates how many pixels have to be painted, counting those painted several times. Without a graphics
// card, pixels of groups cost as much as many others, and those of effects even more.
double pattern_work(const CanvasItems& items, std::span<const Affine> views, PictureSize size) {
    constexpr double group_pixel = 128, effect_pixel = 1024;
    // Joins the bounds of a group's items, so that a group shared by many items is counted once
    // for each view and not once for each item.
    std::unordered_map<const Group*, Box> groups;
    for (const CanvasItem& item : items.all)
        for (const GroupPtr& scope : item.scopes)
            if (scope->needs_engine) groups[scope.get()].add(item.bounds);
    double work = 0;
    for (const Affine& view : views) {
        const auto area = [&](const Box& bounds) {
            const Box box = map_box(view, bounds);
            const double width = std::min<double>(box.max.x, size.width) - std::max(box.min.x, 0.0),
                         height = std::min<double>(box.max.y, size.height) - std::max(box.min.y, 0.0);
            // Without this test, a box that misses the picture in both directions would count, as
            // two negative sides have a positive product.
            return width > 0 && height > 0 ? width * height : 0;
        };
        for (const CanvasItem& item : items.all) work += area(item.bounds);
        for (const auto& [group, bounds] : groups)
            work += area(bounds) *
                    (std::holds_alternative<EffectGroup>(group->scope) ? effect_pixel : group_pixel);
    }
    return work;
}

Drawn<Pixels> draw_pattern(DrawingTools& tools, const CanvasItems& items, std::span<const Affine> views,
                           PictureSize size) {
    std::vector<uint32_t> all(items.all.size());
    std::iota(all.begin(), all.end(), 0);
    std::vector<SceneLayer> layers;
    for (const Affine& view : views) {
        // A new builder for each view starts with the full allowance of max_groups. Layers of
        // later views lie above those of earlier ones.
        auto more = TRY(LayerBuilder(tools, items, true).build(all, {view, size}));
        std::ranges::move(more, std::back_inserter(layers));
    }
    return render_engine_layers(tools, std::move(layers), {0, 0, 0, 0}, size,
                                {.premultiplied = true, .final_quality = true},
                                "그림판 칠 픽셀을 읽지 못했다. {}");
}

}  // namespace

Drawn<Pixels> render_pattern_tile(DrawingTools& tools, const CanvasItems& items,
                                  std::span<const Affine> views, PictureSize size) {
    constexpr double max_work = 16e9;  // a second or two: four shadows over 2048 x 2048
    const double work = pattern_work(items, views, size);
    if (work <= max_work) return draw_pattern(tools, items, views, size);
    // Anything slower is drawn smaller and then enlarged.
    const double by = std::sqrt(max_work / work);
    // Work grows with the area, so a side shrinks by the square root: at 64e9 `by` is 0.5 and 2048
    // becomes 1024. Rounding down could reach 0, hence the minimum of 1.
    const auto less = [&](uint32_t side) { return std::max(uint32_t(side * by), 1u); };
    const PictureSize small = {less(size.width), less(size.height)};
    const Affine shrink = Affine::scale(double(small.width) / size.width, double(small.height) / size.height);
    std::vector<Affine> shrunk;
    for (const Affine& view : views) shrunk.push_back(shrink * view);
    const Pixels drawn = TRY(draw_pattern(tools, items, shrunk, small));
    // The rectangle is measured in small pixels, and inverse(shrink) stretches it over exactly the
    // full size, even where rounding has shrunk the two sides differently.
    ShapeItem whole = {.path = rect_path({0, 0}, {double(small.width), double(small.height)}),
                       .stroke = {},
                       .brush = ImageBrush{shared_bytes(drawn), small.width, small.height},
                       .transform = inverse(shrink),
                       .brush_transform = {}};
    const DrawList list = {std::make_shared<const ShapeItem>(std::move(whole))};
    return paint(tools, list, {0, 0, 0, 0}, size, {.premultiplied = true});
}

}  // namespace app::preview
