// The vector renderer: a draw list as pixels, on all cores.
#pragma once

#include <functional>
#include <memory>

#include "stage-core/pixels.h"
#include "stage-paint/draw_list.h"

namespace stage {

// A glyph as it is drawn, with the pen at the origin and y growing downwards. May be shared by all runs that
// draw it alike.
struct GlyphShape {
    Path outline;
    DrawList colors;  // of a colour glyph: what to draw in place of the outline
};
struct RunGlyph {
    const GlyphShape* shape = nullptr;
    Point pen;  // in run space
};
struct RunShapes {
    std::vector<RunGlyph> glyphs = {};
    Affine place = {};                       // from the shapes' space to run space, for a pen at the origin
    bool stroked = false;                    // the outlines are those of the run's stroke already
    std::shared_ptr<const void> owner = {};  // keeps the shapes while they are drawn
};
// Gives the shapes of a run, which is an item of the list that is being drawn. `item` is its place there.
using GlyphShaper = std::function<Result<RunShapes, PaintError>(const GlyphRun& run, size_t item)>;

// Premultiplied 8-bit sRGB, in memory R, G, B, A.
struct PixelTarget {
    uint8_t* pixels = nullptr;
    uint32_t width = 0, height = 0;
    size_t row_bytes = 0;  // a multiple of 4
};

// Gives pixels for an area of the target, which needn't be cleared.
using PixelSource = std::function<PixelTarget(const PixelRect& area)>;

// Keeps memory and reduced pictures between drawings. One drawing at a time. The lists must have passed
// check_draw_list. `largest_side` bounds their pictures and diamond gradients.
class VectorRenderer {
  public:
    VectorRenderer();
    ~VectorRenderer();

    // Draws the list over what the target holds. An error leaves the target as it was.
    Result<void, PaintError> draw(const DrawList& list, const GlyphShaper& shape_glyphs, PixelTarget target,
                                  uint32_t largest_side = 8192);
    // Draws the list alone, as far as it lies in `wanted`, into pixels of just the area that it can touch.
    // Without such an area nobody is asked for pixels.
    Result<void, PaintError> draw_part(const DrawList& list, const GlyphShaper& shape_glyphs,
                                       const PixelRect& wanted, const PixelSource& give_pixels,
                                       uint32_t largest_side = 8192);

  private:
    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace stage
