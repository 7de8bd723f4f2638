// Draws lists of items: checks them, finds their glyphs and passes both to the renderer.
#pragma once

#include "stage-core/limits.h"
#include "stage-core/pixels.h"
#include "stage-paint/raster/raster.h"

namespace stage {

struct StageGpu;
struct GpuTexture;

// Keeps fonts, glyphs and memory between drawings. Can only do one drawing at a time.
class VectorPainter {
  public:
    VectorPainter();
    ~VectorPainter();

    struct State;
    std::unique_ptr<State> state;
};

// `largest_side` always limits the pictures and diamond gradients in the list. It is the largest possible
// side of a texture.

// Draws over the existing pixels. After an error they are unchanged.
Result<void, PaintError> paint_pixels(VectorPainter& painter, const DrawList& list, PixelTarget target,
                                      uint32_t largest_side = max_texture_side);

// Returns memory for this many bytes, which doesn't have to be cleared.
using PixelMemorySource = std::function<std::shared_ptr<uint8_t>(size_t bytes)>;

// Premultiplied 8-bit sRGB, in rows without padding. If the area is empty, there is nothing to see.
struct PaintedPart {
    std::shared_ptr<uint8_t> pixels;
    PixelRect area;
};
// Draws a picture of this size, but only the part that the list can touch and that lies within `wanted`.
Result<PaintedPart, PaintError> paint_draw_list_part(VectorPainter& painter, const DrawList& list,
                                                     uint32_t width, uint32_t height, uint32_t largest_side,
                                                     const PixelMemorySource& memory,
                                                     std::optional<PixelRect> wanted = {});

// --- With a GPU: link with stage-paint-gpu

struct PaintTarget {
    std::shared_ptr<const GpuTexture> texture;  // Rgba8Unorm
    uint32_t width = 0, height = 0;             // its own size
};
// Replaces all pixels of the texture, so a new texture may contain anything. After an error it is unchanged.
Result<void, PaintError> paint_draw_list(VectorPainter& painter, StageGpu& gpu, const DrawList& list,
                                         const PaintTarget& target);

}  // namespace stage
