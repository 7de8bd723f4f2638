// Strokes as areas.
//
// Every outline here turns the same way and covers the whole stroke at least once, also at cusps and where a
// curve is tighter than the stroke is wide. So it must be filled with FillRule::NonZero (Positive gives the
// same). Its area is positive (see signed_area), unless a mirroring transform is given.
#pragma once

#include "curve/flatten.h"

namespace stage {

struct StrokeCaps {
    Cap start = Cap::Butt, end = Cap::Butt;
};

// Appends the closed outlines of the stroke to `out`. The pen has its width in path units, and the transform
// maps the finished outline; `tolerance` is measured after the transform. Dashes of the style are applied.
// This is the fast road for the renderer: reuse `out`.
void stroke_path(PathView path, const StrokeStyle& style, const Affine& transform, double tolerance,
                 Polylines& out);
// As a solid line, with a cap of its own for each end of an open subpath.
void stroke_path(PathView path, const StrokeStyle& style, StrokeCaps caps, const Affine& transform,
                 double tolerance, Polylines& out);

}  // namespace stage
