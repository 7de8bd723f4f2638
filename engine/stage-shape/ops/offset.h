// Paths moved sideways.
#pragma once

#include "curve/stroke/offset.h"
#include "stage-shape/ops/path_op.h"

namespace stage {

// Open subpaths give parallel polylines, a positive distance going to the left of their direction (the right
// one on a screen). What the closed subpaths fill together grows, or shrinks by a negative distance. On an
// error nothing changes.
Result<void, ShapeError> offset_shape_paths(Geometry& geometry, Join join, double distance,
                                            double miter_limit);

// A path flattened once, to be moved by several distances.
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
