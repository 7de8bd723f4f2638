// Operators that change the paths of a shape before they are painted.
#pragma once

#include <variant>
#include <vector>

#include "curve/flatten.h"
#include "stage-shape/error.h"

namespace stage {

struct GeometryItem {
    std::vector<Path> paths;
    Affine transform;                      // for the finished paths
    double tolerance = flatten_tolerance;  // for turning its curves into lines
    float opacity = 1;
};
// Drawn in this order.
using Geometry = std::vector<GeometryItem>;

enum class MergeMode : uint8_t { Compound, Clockwise, Union, Subtract, Intersect, Exclude };

struct SliceGuide {
    double source, target;
};
struct VertexRadius {
    uint32_t vertex;  // counted through all subpaths of an item
    double radius;
};

namespace path_op {
struct RoundAlternating {
    double outer = 0, inner = 0;
};
struct Slice {
    std::vector<SliceGuide> x, y;
};
struct OffsetCopies {
    Join join = Join::Miter;
    uint32_t copies = 1;
    double amount = 0, step = 0, miter_limit = 4;
};
struct WiggleTransform {
    uint32_t seed = 0;
    double rotation = 0, phase = 0;
    Point position, scale;
};
struct Trim {
    bool sequential = false;
    double start = 0, end = 1, offset = 0;
};
struct Repeat {
    bool above = true;
    float start_opacity = 1, end_opacity = 1;
    double copies = 1, offset = 0;
    Point anchor, position, scale{1, 1};
    double rotation = 0;
};
struct Round {
    double radius = 0;
};
struct Offset {
    Join join = Join::Miter;
    double amount = 0, miter_limit = 4;
};
struct Merge {
    MergeMode mode = MergeMode::Compound;
    FillRule rule = FillRule::NonZero;
};
struct Pucker {
    double amount = 0;
};
struct Twist {
    double angle = 0, radius = 50;
    Point center;
};
struct Zigzag {
    bool smooth = false;
    uint32_t ridges = 1;
    double size = 0;
};
struct Wiggle {
    bool smooth = false;
    uint32_t detail = 1, seed = 0;
    double size = 0, phase = 0;
};
struct RoundCorners {
    bool figma = false;
    double radius = 0, smoothing = 0;
    std::vector<VertexRadius> vertices;
};
}  // namespace path_op

using PathOp =
    std::variant<path_op::RoundAlternating, path_op::Slice, path_op::OffsetCopies, path_op::WiggleTransform,
                 path_op::Trim, path_op::Repeat, path_op::Round, path_op::Offset, path_op::Merge,
                 path_op::Pucker, path_op::Twist, path_op::Zigzag, path_op::Wiggle, path_op::RoundCorners>;

// Changes the geometry. After an error it may be incomplete and must not be used. The caller checks the size
// and coordinates of the result.
Result<void, ShapeError> apply_path_op(Geometry& geometry, const PathOp& op);

// The size used for limits: one for each item, path and element.
size_t geometry_size(const Geometry& geometry);

// Joins all elements into a single path.
Path join_paths(std::span<const Path> paths);

}  // namespace stage
