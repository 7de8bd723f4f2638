// Draws items to pixels.
#pragma once

#include "design/preview/scene.h"
#include "stage-engine/render/renderer.h"
#include "stage-paint/painter.h"

namespace app::preview {

// The tools of a renderer. The GPU device is only created for the first effect, since vectors don't need it.
struct DrawingTools {
    stage::VectorPainter painter;
    stage::DrawList list;  // keeps its memory between frames
    std::shared_ptr<stage::FrameRenderer> engine;
};
Drawn<stage::FrameRenderer*> find_engine(DrawingTools& tools);
// Frees memory that the last frames didn't need. Call it after each frame.
void age_memory(const DrawingTools& tools);
// Tells whether the device has finished all its work.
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
// New pixels that are still being drawn.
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
    bool premultiplied = false;  // otherwise straight alpha
    bool final_quality = false;  // for exports
};

// Draws the layers on a background, which may be translucent. `unread` is the message if the pixels can't be
// read, with {} for the reason.
Drawn<Pixels> render_engine_layers(DrawingTools& tools, std::vector<stage::SceneLayer> layers,
                                   const Rgba& background, PictureSize size, Finish finish,
                                   std::string_view unread = "{}");

// `shown` holds indices of items.
Drawn<Pixels> render_design_layers(DrawingTools& tools, const CanvasItems& items,
                                   std::span<const uint32_t> shown, const Rgba& background,
                                   const Affine& view, PictureSize size, Finish finish = {});

// Draws the picture that a pattern repeats: premultiplied, with the items drawn once for each view.
Drawn<Pixels> render_pattern_tile(DrawingTools& tools, const CanvasItems& items,
                                  std::span<const Affine> views, PictureSize size);

}  // namespace app::preview
