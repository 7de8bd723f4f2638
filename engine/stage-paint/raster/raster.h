// The vector renderer: draws a list as pixels, on all cores.
#pragma once

#include <functional>
#include <memory>

#include "stage-core/limits.h"
#include "stage-core/pixels.h"
#include "stage-paint/draw_list.h"

namespace stage {

// A glyph as drawn, with the pen at the origin and y pointing down. Runs that draw it in the same way may
// share it.
struct GlyphShape {
    Path outline;
    DrawList colors;  // for a colour glyph: drawn instead of the outline
};
struct RunGlyph {
    const GlyphShape* shape = nullptr;
    Point pen;  // in run space
};
struct RunShapes {
    std::vector<RunGlyph> glyphs = {};
    Affine place = {};                       // from the shapes' space to run space, for a pen at the origin
    bool stroked = false;                    // the outlines already include the run's stroke
    std::shared_ptr<const void> owner = {};  // keeps the shapes alive while they are drawn
};
// Returns the shapes of a run in the list that is being drawn. `item` is the run's index there.
using GlyphShaper = std::function<Result<RunShapes, PaintError>(const GlyphRun& run, size_t item)>;

// Premultiplied 8-bit sRGB, stored as R, G, B, A.
struct PixelTarget {
    uint8_t* pixels = nullptr;
    uint32_t width = 0, height = 0;
    size_t row_bytes = 0;  // a multiple of 4
};

// Provides pixels for an area of the target, which don't have to be cleared.
using PixelSource = std::function<PixelTarget(const PixelRect& area)>;

// Keeps memory and reduced pictures between drawings. Can only do one drawing at a time. Lists must have
// passed check_draw_list. `largest_side` limits their pictures and diamond gradients.
class VectorRenderer {
  public:
    VectorRenderer();
    ~VectorRenderer();

    // Draws the list over the existing pixels. After an error, the target is unchanged.
    Result<void, PaintError> draw(const DrawList& list, const GlyphShaper& shape_glyphs, PixelTarget target,
                                  uint32_t largest_side = max_texture_side);
    // Draws only the list, as far as it lies within `wanted`, into pixels for exactly the area that it can
    // touch. If there is no such area, no pixels are requested.
    Result<void, PaintError> draw_part(const DrawList& list, const GlyphShaper& shape_glyphs,
                                       const PixelRect& wanted, const PixelSource& give_pixels,
                                       uint32_t largest_side = max_texture_side);

  private:
    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace stage
