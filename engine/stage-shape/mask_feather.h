// Masks whose feather changes along their outline: for every pixel, the feather at the nearest point of the
// outline.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "base/result.h"
#include "curve/measure.h"

namespace stage {

struct FeatherPoint {
    double position = 0;  // along the outline, 0 to 1
    float scale_x = 1, scale_y = 1;
};

// A line of the flattened outline.
struct MaskSegment {
    Point start, direction;  // the direction reaches to the end
    double begin = 0;        // the outline's length up to the start
    double length = 0;
};

struct SegmentTree {
    Box box;
    std::vector<MaskSegment> segments;                 // of a leaf
    std::unique_ptr<const SegmentTree> first, second;  // else both halves
};
// Coordinates must be finite.
SegmentTree build_segment_tree(std::vector<MaskSegment> segments);

struct NearestSegment {
    double distance_squared = std::numeric_limits<double>::infinity();
    double value = 0;                      // the outline's length up to the nearest point
    const MaskSegment* segment = nullptr;  // where that point lies
};
// Improves `best` where the tree has something nearer.
void nearest_segment_value(const SegmentTree& tree, NearestSegment& best, Point query);

bool feather_keys_strictly_increasing(std::span<const FeatherPoint> points);

// RGBA8, red in the lowest byte: both scales at that position as red and green. Points must be sorted.
uint32_t feather_scale_pixel(std::span<const FeatherPoint> points, double position);

// The scales at every pixel, row by row. Points may come in any order. The outline is closed and in pixels;
// its last point connects to the first, which isn't repeated.
Result<std::vector<uint32_t>, std::string_view> build_feather_map(std::span<const Point> outline,
                                                                  std::vector<FeatherPoint> points,
                                                                  uint32_t width, uint32_t height);

}  // namespace stage
