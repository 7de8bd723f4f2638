// Strokes as areas: aligned to one side, with markers, with dashes that fit, with a width for each side.
#pragma once

#include "curve/overlay.h"
#include "stage-shape/tree.h"

namespace stage {

constexpr double max_stroke_width = 10'000'000;
constexpr uint64_t max_dash_pieces = 131'072;       // of one stroke, by estimate
constexpr uint64_t max_dash_piece_total = 262'144;  // of a whole draw list

struct StrokeOutline {
    Path path;
    FillRule rule = FillRule::NonZero;
    std::optional<StrokeStyle> stroke = {};  // the path is to be stroked by the painter, not filled
};

Result<void, ShapeError> check_stroke_style(const StrokeStyle& style);
// How many dashes the path will have, from its length alone.
Result<double, ShapeError> estimate_dashes(const StrokeStyle& style, PathView path);

// What strokes of one draw list share.
struct StrokeContext {
    double tolerance = flatten_tolerance;
    const PathSource* single_source = nullptr;  // the shape's only source, if no operator has changed it
    bool needs_outline = false;
    uint64_t& dash_piece_total;
};
// For strokes with extras.
Result<StrokeOutline, ShapeError> build_stroke_outline(const Path& path, const StrokeSpec& stroke,
                                                       const StrokeContext& context);

// What the stroke covers on its side of the path.
Result<Path, ShapeError> align_outline(const Polylines& outline, PathView path, const StrokeSpec& stroke,
                                       double tolerance);

}  // namespace stage
