// Draws lists of items: checks them, finds their glyphs and hands both to the renderer.
#pragma once

#include "stage-core/pixels.h"
#include "stage-paint/raster/raster.h"

namespace stage {

struct StageGpu;
struct GpuTexture;

// What is kept between drawings: fonts, glyphs, memory. One drawing at a time.
class VectorPainter {
  public:
    VectorPainter();
    ~VectorPainter();

    struct State;
    std::unique_ptr<State> state;
};

// In all of these `largest_side` bounds the pictures and diamond gradients of the list: it is the largest
// side of a texture.

// Draws over what the pixels hold. After an error they are as they were.
Result<void, PaintError> paint_pixels(VectorPainter& painter, const DrawList& list, PixelTarget target,
                                      uint32_t largest_side = 8192);

// Gives memory for so many bytes, which needn't be cleared.
using PixelMemorySource = std::function<std::shared_ptr<uint8_t>(size_t bytes)>;

// Premultiplied 8-bit sRGB, rows without padding. An empty area: there is nothing to see.
struct PaintedPart {
    std::shared_ptr<uint8_t> pixels;
    PixelRect area;
};
// Draws a picture of that size, but only the part that the list can touch, and of it only what lies in
// `wanted`.
Result<PaintedPart, PaintError> paint_draw_list_part(VectorPainter& painter, const DrawList& list,
                                                     uint32_t width, uint32_t height, uint32_t largest_side,
                                                     const PixelMemorySource& memory,
                                                     std::optional<PixelRect> wanted = {});

// --- With a GPU: link stage-paint-gpu

struct PaintTarget {
    std::shared_ptr<const GpuTexture> texture;  // Rgba8Unorm
    uint32_t width = 0, height = 0;             // its own
};
// All pixels of the texture are those of the list afterwards: a new texture may hold anything. After an error
// it is as it was.
Result<void, PaintError> paint_draw_list(VectorPainter& painter, StageGpu& gpu, const DrawList& list,
                                         const PaintTarget& target);

}  // namespace stage
