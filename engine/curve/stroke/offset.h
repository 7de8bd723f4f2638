// Regions grown and shrunk.
#pragma once

#include "curve/overlay.h"

namespace stage {

struct OffsetStyle {
    Join join = Join::Miter;
    double miter_limit = 4;    // the longest miter as a multiple of the distance; longer ones are bevelled
    double round_step = 0.08;  // radians: the largest turn of one line of a round join
};

// The region grown by the distance, or shrunk where it is negative; holes change the other way. `region` must
// be a result of overlay_contours (or turn as one does).
Polylines offset_contours(const Polylines& region, double distance, const OffsetStyle& style);

}  // namespace stage
