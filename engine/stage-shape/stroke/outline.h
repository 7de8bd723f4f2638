// Turns strokes into areas: aligned to one side, with markers, fitted dashes, or a different width for each
// side.
#pragma once

#include "curve/overlay.h"
#include "curve/stroke/dash.h"
#include "stage-shape/tree.h"

namespace stage {

constexpr double max_stroke_width = 10'000'000;

struct StrokeOutline {
    Path path;
    FillRule rule = FillRule::NonZero;
    std::optional<StrokeStyle> stroke = {};  // if set, the painter strokes the path instead of filling it
    // The side of the shape's path that the painter still has to clip it to.
    StrokeAlign cut = StrokeAlign::Center;
};

Result<void, ShapeError> check_stroke_style(const StrokeStyle& style);
// Estimates the number of dashes from the length of the path alone.
Result<double, ShapeError> estimate_dashes(const StrokeStyle& style, PathView path);

// Shared by the strokes of a draw list.
struct StrokeContext {
    double tolerance = flatten_tolerance;
    const PathSource* single_source = nullptr;  // the shape's only source, if no operator has changed it
    bool needs_outline = false;  // return exactly the covered area, and leave nothing to the painter
    uint64_t& dash_piece_total;
};
// For strokes with extras.
Result<StrokeOutline, ShapeError> build_stroke_outline(const Path& path, const StrokeSpec& stroke,
                                                       const StrokeContext& context);

// Returns the outline of a stroke. It is cut to its side of the path only if the outline itself is needed,
// since the painter can do that much faster.
Result<StrokeOutline, ShapeError> align_outline(const Polylines& outline, PathView path,
                                                const StrokeSpec& stroke, const StrokeContext& context);

}  // namespace stage
