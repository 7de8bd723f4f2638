// The vector renderer: a draw list as pixels, on all cores.
#pragma once

#include <functional>
#include <memory>

#include "stage-paint/draw_list.h"

namespace stage {

// A glyph as it is drawn, in run space with the pen at the origin: at the run's size, y growing downwards,
// already hinted, emboldened and slanted. May be shared by all runs that draw it alike.
struct GlyphShape {
    Path outline;
    DrawList colors;  // of a colour glyph: what to draw in place of the outline
};
struct RunGlyph {
    std::shared_ptr<const GlyphShape> shape;
    Point pen;  // in run space
};
struct RunShapes {
    std::vector<RunGlyph> glyphs;
    bool stroked = false;  // the outlines are those of the run's stroke already
};
// Gives the shapes of a run, which is an item of the list that is being drawn. `item` is its place there.
using GlyphShaper = std::function<Result<RunShapes, PaintError>(const GlyphRun& run, size_t item)>;

// Premultiplied 8-bit sRGB, in memory R, G, B, A.
struct PixelTarget {
    uint8_t* pixels = nullptr;
    uint32_t width = 0, height = 0;
    size_t row_bytes = 0;  // a multiple of 4
};

// Keeps memory and reduced pictures between drawings. One drawing at a time.
class VectorRenderer {
  public:
    VectorRenderer();
    ~VectorRenderer();

    // Draws the list over what the target holds. The list must have passed check_draw_list. An error leaves
    // the target as it was. `largest_side` bounds the pictures and diamond gradients of the list.
    Result<void, PaintError> draw(const DrawList& list, const GlyphShaper& shape_glyphs, PixelTarget target,
                                  uint32_t largest_side = 8192);

  private:
    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace stage
