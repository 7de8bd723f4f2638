// Masks whose feather varies along their outline. Each pixel has the feather of the nearest point on the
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
    double position = 0;  // along the outline, from 0 to 1
    float scale_x = 1, scale_y = 1;
};

// One line of the flattened outline.
struct MaskSegment {
    Point start, direction;  // `direction` leads to the end
    double begin = 0;        // the outline's length up to the start
    double length = 0;
};

struct SegmentTree {
    Box box;
    std::vector<MaskSegment> segments;                 // for a leaf
    std::unique_ptr<const SegmentTree> first, second;  // otherwise, both halves
};
// Coordinates must be finite.
SegmentTree build_segment_tree(std::vector<MaskSegment> segments);

struct NearestSegment {
    double distance_squared = std::numeric_limits<double>::infinity();
    double value = 0;                      // the outline's length up to the nearest point
    const MaskSegment* segment = nullptr;  // where that point is
};
// Updates `best` if the tree has a closer point.
void nearest_segment_value(const SegmentTree& tree, NearestSegment& best, Point query);

bool feather_keys_strictly_increasing(std::span<const FeatherPoint> points);

// Returns both scales at this position as red and green of an RGBA8 pixel, with red in the lowest byte.
// Points must be sorted.
uint32_t feather_scale_pixel(std::span<const FeatherPoint> points, double position);

// Returns the scales for all pixels, row by row. Points may be in any order. The outline is closed and in
// pixels; its last point is joined to the first, which isn't repeated.
Result<std::vector<uint32_t>, std::string_view> build_feather_map(std::span<const Point> outline,
                                                                  std::vector<FeatherPoint> points,
                                                                  uint32_t width, uint32_t height);

}  // namespace stage
