// A draw list as one flat sequence of fills and groups, with what each of them needs for its pixels.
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
    bool stroked = false;  // the glyph's outline is that of its stroke already
    uint32_t group = 0;    // of Open and Close
    int32_t reach = 0;     // pixels by which open blurs can bring something into view
    const DrawItem* item = nullptr;
    const Affine* space = nullptr;  // of a colour glyph: to pixels. None: the item's transform does that
    const Path* glyph = nullptr;    // of a glyph run
    const Affine* glyph_place = nullptr;
    Point pen;
};

struct Group {
    enum class Kind : uint8_t { Opacity, Blend, Clip, Blur };
    Kind kind = Kind::Opacity;
    PaintBlend mode = PaintBlend::Normal;
    bool needless = false;  // its members may be drawn one by one
    float opacity = 1, sigma = 0;
    uint32_t open = 0, close = 0;  // steps
    Box content = {};              // what its members draw
    Box box = {};                  // and what it draws itself
    Canvas blurred = {};
};

// What a step draws.
struct Drawing {
    Outline outline = {};
    Color color = {};
    uint16_t opacity = opaque;
    const Paint* paint = nullptr;  // none: the colour
};

struct Steps {
    std::vector<Step> all;
    std::vector<Group> groups;
    int32_t reach = 0;  // the largest of all steps
    std::deque<Affine> spaces;
    std::deque<RunShapes> runs;  // keeps the glyphs alive

    void clear();
};

// The error, if any, is that of a glyph run. The steps before it are there.
std::optional<PaintError> list_steps(const DrawList& list, const GlyphShaper& shape_glyphs, Steps& steps);

struct DrawContext {
    Box target;    // where it lies in the region that everything is drawn in
    Point origin;  // of the list, there
    int64_t largest_side;
    ReducedImages& images;
    Supply& supply;
};

// The outline and the colours of a step that draws or opens a clip. What can't be seen gets an empty outline.
Result<Drawing, PaintError> prepare_step(const Step& step, const DrawContext& context);

}  // namespace stage::raster
