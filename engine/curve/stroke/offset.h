// Grows and shrinks regions.
#pragma once

#include "curve/overlay.h"

namespace stage {

struct OffsetStyle {
    Join join = Join::Miter;
    double miter_limit = 4;    // the longest miter, as a multiple of the distance; longer ones are bevelled
    double round_step = 0.08;  // radians: how far one line of a round join may turn
};

// Grows the region by the distance, or shrinks it if the distance is negative; holes do the opposite.
// `region` must be a result of overlay_contours, or have contours that turn in the same way.
Polylines offset_contours(const Polylines& region, double distance, const OffsetStyle& style);

}  // namespace stage
