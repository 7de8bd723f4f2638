// Moves paths sideways.
#pragma once

#include "curve/stroke/offset.h"
#include "stage-shape/ops/path_op.h"

namespace stage {

// Open subpaths become parallel polylines; a positive distance moves them to the left of their direction,
// which looks like the right on the screen. The area filled by all closed subpaths together grows, or shrinks
// if the distance is negative. After an error nothing has changed.
Result<void, ShapeError> offset_shape_paths(Geometry& geometry, Join join, double distance,
                                            double miter_limit);

// A path that is flattened once and can then be moved by several distances.
class OffsetSource {
  public:
    static Result<OffsetSource, ShapeError> from_path(PathView path, double tolerance);
    // The distance must not be 0.
    Result<Path, ShapeError> move(Join join, double distance, double miter_limit) const;

  private:
    double tolerance_ = 0;
    std::vector<std::vector<Point>> open_;
    Polylines region_;
};

Result<void, ShapeError> check_offset(double distance, double miter_limit);

}  // namespace stage
