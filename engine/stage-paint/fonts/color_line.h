// The gradients of colour glyphs as brushes: they may begin and end anywhere, run backwards and repeat.
#pragma once

#include <optional>

#include "stage-paint/draw_list.h"

namespace stage {

struct ColorLine {
    enum class Extend : uint8_t { Pad, Repeat, Reflect };
    Extend extend = Extend::Pad;
    std::vector<PaintStop> stops;  // by offset, which may be any number
};

// What a gradient must cover, in its own space, so that those that repeat end somewhere.
struct GradientArea {
    Point min, max;
};

// Nothing: it draws nothing.
std::optional<ShapeBrush> linear_brush(const ColorLine& line, Point p0, Point p1, Point p2,
                                       const GradientArea& area);
std::optional<ShapeBrush> radial_brush(const ColorLine& line, Point c0, double r0, Point c1, double r1,
                                       const GradientArea& area);
// Angles in turns, from the x axis to the y axis.
std::optional<ShapeBrush> sweep_brush(const ColorLine& line, Point centre, double start, double end);

}  // namespace stage
