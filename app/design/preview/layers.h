// Items to pixels.
#pragma once

#include "design/preview/scene.h"
#include "stage-engine/render/renderer.h"
#include "stage-paint/painter.h"

namespace app::preview {

// What a renderer draws with. The device is made when the first effect needs it: vectors do without.
struct DrawingTools {
    stage::VectorPainter painter;
    stage::DrawList list;  // of the last vectors
    std::shared_ptr<stage::FrameRenderer> engine;
};
Drawn<stage::FrameRenderer*> find_engine(DrawingTools& tools);
// Lets go of memory that the last frames didn't need. To be called after each.
void age_memory(const DrawingTools& tools);
// The device has done all that it was given.
bool is_idle(const DrawingTools& tools);

// RGBA with 8 bits each, rows without padding.
struct Pixels {
    stage::PixelBytes bytes;
    PictureSize size;

    const uint32_t* row(uint32_t y) const {
        return reinterpret_cast<const uint32_t*>(bytes.get()) + size_t(y) * size.width;
    }
    size_t byte_count() const { return size_t(size.width) * size.height * 4; }
};
// New ones, which somebody still has to draw.
struct NewPixels {
    std::shared_ptr<uint8_t> bytes;
    PictureSize size;

    explicit NewPixels(PictureSize size);
    uint32_t* row(uint32_t y) const {
        return reinterpret_cast<uint32_t*>(bytes.get()) + size_t(y) * size.width;
    }
    Pixels done() && { return {std::move(bytes), size}; }
};

stage::SharedBytes shared_bytes(const Pixels& pixels);

// How a picture is finished.
struct Finish {
    bool premultiplied = false;  // else straight alpha
    bool final_quality = false;  // for exports
};

// On a background, of which translucent parts stay so. `unread`: says that the pixels can't be had, and why.
Drawn<Pixels> render_engine_layers(DrawingTools& tools, std::vector<stage::SceneLayer> layers,
                                   const Rgba& background, PictureSize size, Finish finish,
                                   std::string_view unread = "{}");

// `shown` are places in the items.
Drawn<Pixels> render_design_layers(DrawingTools& tools, const CanvasItems& items,
                                   std::span<const uint32_t> shown, const Rgba& background,
                                   const Affine& view, PictureSize size, Finish finish = {});

// The content of a picture that patterns repeat: premultiplied, and drawn once for each view.
Drawn<Pixels> render_pattern_tile(DrawingTools& tools, const CanvasItems& items,
                                  std::span<const Affine> views, PictureSize size);

}  // namespace app::preview
