// Turns a draw list into a flat sequence of fills and groups, each with everything needed to compute its
// pixels.
#pragma once

#include <deque>

#include "stage-paint/raster/fill.h"
#include "stage-paint/raster/raster.h"

namespace stage::raster {

inline bool is_finite(Rgba c) {
    return std::isfinite(c.r) && std::isfinite(c.g) && std::isfinite(c.b) && std::isfinite(c.a);
}

struct Step {
    enum class Kind : uint8_t { Draw, Open, Close };
    Kind kind = Kind::Draw;
    bool stroked = false;  // the glyph's outline already includes the stroke
    uint32_t group = 0;    // for Open and Close
    int32_t reach = 0;     // how far away open blurs can bring something into view, in pixels
    const DrawItem* item = nullptr;
    const Affine* space = nullptr;  // for a colour glyph: to pixels; null: the item's own transform does that
    const Path* glyph = nullptr;    // for a glyph run
    const Affine* glyph_place = nullptr;
    Point pen;
};

struct Group {
    enum class Kind : uint8_t { Opacity, Blend, Clip, Blur };
    Kind kind = Kind::Opacity;
    PaintBlend mode = PaintBlend::Normal;
    bool needless = false;  // its members can be drawn separately
    float opacity = 1, sigma = 0;
    uint32_t open = 0, close = 0;  // steps
    Box content = {};              // what its members draw
    Box box = {};                  // what the group itself draws
    Canvas blurred = {};
};

// What a step draws.
struct Drawing {
    Outline outline = {};
    Color color = {};
    uint16_t opacity = opaque;
    const Paint* paint = nullptr;  // null: use the colour
};

struct Steps {
    std::vector<Step> all;
    std::vector<Group> groups;
    int32_t reach = 0;  // the largest of all steps
    std::deque<Affine> spaces;
    std::deque<RunShapes> runs;  // keeps the glyphs alive

    void clear();
};

// Only a glyph run can cause an error. The steps before it are complete.
std::optional<PaintError> list_steps(const DrawList& list, const GlyphShaper& shape_glyphs, Steps& steps);

struct DrawContext {
    Box target;    // where the target is within the region that is drawn
    Point origin;  // of the list, in the region
    int64_t largest_side;
    ReducedImages& images;
    Supply& supply;
};

// The outline and the colours of a step that draws something or opens a clip. If the step is invisible, its
// outline is empty.
Result<Drawing, PaintError> prepare_step(const Step& step, const DrawContext& context);

}  // namespace stage::raster
