// Strokes as areas: aligned to one side, with markers, with dashes that fit, with a width for each side.
#pragma once

#include "curve/overlay.h"
#include "curve/stroke/dash.h"
#include "stage-shape/tree.h"

namespace stage {

constexpr double max_stroke_width = 10'000'000;

struct StrokeOutline {
    Path path;
    FillRule rule = FillRule::NonZero;
    std::optional<StrokeStyle> stroke = {};  // the path is to be stroked by the painter, not filled
    // The side of the shape's path to which the painter still has to cut it.
    StrokeAlign cut = StrokeAlign::Center;
};

Result<void, ShapeError> check_stroke_style(const StrokeStyle& style);
// How many dashes the path will have, from its length alone.
Result<double, ShapeError> estimate_dashes(const StrokeStyle& style, PathView path);

// What strokes of one draw list share.
struct StrokeContext {
    double tolerance = flatten_tolerance;
    const PathSource* single_source = nullptr;  // the shape's only source, if no operator has changed it
    bool needs_outline = false;  // just the area that will be covered, with nothing left to the painter
    uint64_t& dash_piece_total;
};
// For strokes with extras.
Result<StrokeOutline, ShapeError> build_stroke_outline(const Path& path, const StrokeSpec& stroke,
                                                       const StrokeContext& context);

// A stroke's outline, cut to its side of the path only where the outline itself is needed: the painter does
// that in a fraction of the time.
Result<StrokeOutline, ShapeError> align_outline(const Polylines& outline, PathView path,
                                                const StrokeSpec& stroke, const StrokeContext& context);

}  // namespace stage
