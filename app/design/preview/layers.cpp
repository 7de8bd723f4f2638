#include "design/preview/layers.h"

#include <algorithm>

#include "base/parallel.h"
#include "design/preview/vector_run.h"
#include "stage-gpu/device.h"

namespace app::preview {

using namespace stage;

Drawn<FrameRenderer*> find_engine(DrawingTools& tools) {
    if (!tools.engine) {
        auto gpu = create_stage_gpu();
        if (!gpu) return refuse(fmt_gpu_error(gpu.error()));
        tools.engine = create_frame_renderer(*std::move(gpu));
    }
    return tools.engine.get();
}

Pixels make_pixels(PictureSize size) {
    return {std::shared_ptr<uint8_t>(new uint8_t[size_t(size.width) * size.height * 4],
                                     std::default_delete<uint8_t[]>()),
            size};
}

namespace {

constexpr size_t rows_at_once = 64;

uint32_t premultiplied(const Rgba& c) {
    const auto part = [](float v) { return uint32_t(v * 255 + 0.5f); };
    return part(c.r * c.a) | part(c.g * c.a) << 8 | part(c.b * c.a) << 16 | part(c.a) << 24;
}

uint32_t straight(uint32_t pixel) {
    const uint32_t alpha = pixel >> 24;
    if (alpha == 255 || alpha == 0) return pixel;
    const auto part = [&](int shift) {
        return std::min(((pixel >> shift & 255) * 255 + alpha / 2) / alpha, 255u) << shift;
    };
    return part(0) | part(8) | part(16) | alpha << 24;
}

// Without effects nothing but the vector renderer is needed.
Drawn<Pixels> render_vectors(DrawingTools& tools, const CanvasItems& items, std::span<const uint32_t> shown,
                             const Rgba& background, const Affine& view, PictureSize size) {
    const DrawList list = TRY(build_vector_run(items, shown, 0, view));
    Pixels pixels = make_pixels(size);
    const uint32_t color = premultiplied(background);
    parallel_ranges(size.height, rows_at_once, [&](size_t begin, size_t end) {
        std::fill(pixels.row(uint32_t(begin)), pixels.row(uint32_t(end)), color);
    });
    const PixelTarget target = {pixels.bytes.get(), size.width, size.height, size_t(size.width) * 4};
    if (const auto painted = paint_pixels(tools.painter, list, target); !painted)
        return refuse(fmt_paint_error(painted.error()));
    if (background.a < 1) {
        parallel_ranges(size.height, rows_at_once, [&](size_t begin, size_t end) {
            std::transform(pixels.row(uint32_t(begin)), pixels.row(uint32_t(end)),
                           pixels.row(uint32_t(begin)), straight);
        });
    }
    return pixels;
}

}  // namespace

Drawn<Pixels> render_design_layers(DrawingTools& tools, const CanvasItems& items,
                                   std::span<const uint32_t> shown, const Rgba& background,
                                   const Affine& view, PictureSize size) {
    return render_vectors(tools, items, shown, background, view, size);
}

}  // namespace app::preview
