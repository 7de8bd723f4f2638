// Converts the gradients of colour glyphs to brushes. Such gradients may begin and end anywhere, run
// backwards and repeat.
#pragma once

#include <optional>

#include "stage-paint/draw_list.h"

namespace stage {

struct ColorLine {
    enum class Extend : uint8_t { Pad, Repeat, Reflect };
    Extend extend = Extend::Pad;
    std::vector<PaintStop> stops;  // sorted by offset, which may be any number
};

// The area that a gradient must cover, in its own space. Repeating gradients have to end somewhere.
struct GradientArea {
    Point min, max;
};

// These return nothing if the gradient draws nothing.
std::optional<ShapeBrush> linear_brush(const ColorLine& line, Point p0, Point p1, Point p2,
                                       const GradientArea& area);
std::optional<ShapeBrush> radial_brush(const ColorLine& line, Point c0, double r0, Point c1, double r1,
                                       const GradientArea& area);
// Angles are in turns, from the x axis to the y axis.
std::optional<ShapeBrush> sweep_brush(const ColorLine& line, Point centre, double start, double end);

}  // namespace stage
