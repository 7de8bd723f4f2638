// Turns strokes into areas.
//
// Every outline turns in the same direction and covers the whole stroke at least once, even at cusps and
// where a curve is tighter than the stroke is wide. So it must be filled with FillRule::NonZero, or Positive,
// which gives the same result. Its area is positive (see signed_area) unless the transform mirrors it.
#pragma once

#include "curve/flatten.h"

namespace stage {

struct StrokeCaps {
    Cap start = Cap::Butt, end = Cap::Butt;
};

// Appends the closed outlines of the stroke to `out`. The width is in path units, and the transform applies
// to the finished outline; `tolerance` is measured after the transform. Also applies the dashes of the style.
// This is the fastest way for the renderer, if it reuses `out`.
void stroke_path(PathView path, const StrokeStyle& style, const Affine& transform, double tolerance,
                 Polylines& out);
// Strokes a solid line, with a separate cap for each end of an open subpath.
void stroke_path(PathView path, const StrokeStyle& style, StrokeCaps caps, const Affine& transform,
                 double tolerance, Polylines& out);

}  // namespace stage
