#include "stage-shape/mask_feather.h"

#include <gmock/gmock.h>

namespace stage {
namespace {

TEST(MaskFeather, NearestSegment) {
    std::vector<MaskSegment> segments;
    double length = 0;
    for (int i = 0; i < 200; ++i) {  // a spiral
        const auto at = [](int k) { return Point{std::cos(k * 0.2) * k, std::sin(k * 0.2) * k}; };
        const Point way = at(i + 1) - at(i);
        segments.push_back({at(i), way, length, stage::length(way)});
        length += stage::length(way);
    }
    const SegmentTree tree = build_segment_tree(segments);
    for (int i = 0; i < 300; ++i) {
        const Point query{std::sin(i * 7.0) * 250, std::cos(i * 3.0) * 250};
        NearestSegment found, expected;
        nearest_segment_value(tree, found, query);
        for (const MaskSegment& segment : segments)
            nearest_segment_value(build_segment_tree({segment}), expected, query);
        EXPECT_EQ(found.distance_squared, expected.distance_squared);
        EXPECT_EQ(found.value, expected.value);
    }
    // Halfway between two segments the earlier one wins. A segment without length is a point.
    NearestSegment nearest;
    nearest_segment_value(
        build_segment_tree({{{4, 0}, {0, 9}, 50, 9}, {{0, 0}, {0, 9}, 20, 9}, {{9, 9}, {}, 0, 0}}), nearest,
        {2, 3});
    EXPECT_EQ(nearest.value, 23);
}

TEST(MaskFeather, Map) {
    const std::vector<Point> square{{0, 0}, {4, 0}, {4, 4}, {0, 4}};
    // The feather is full at the middle of the top side and 0 at the middle of the bottom side.
    const std::vector<FeatherPoint> points{{0.625, 0, 1}, {0.125, 1, 0.5}};
    const auto map = build_feather_map(square, points, 4, 4).value();
    const auto red = [&](size_t x, size_t y) { return map[y * 4 + x] & 255; };
    const auto green = [&](size_t x, size_t y) { return map[y * 4 + x] >> 8 & 255; };
    EXPECT_EQ(red(1, 0), 239);  // half a pixel of 8 away from the full one
    EXPECT_EQ(red(2, 0), 239);
    EXPECT_EQ(red(3, 1), 143);
    EXPECT_EQ(red(0, 1), 143);  // across the outline's start
    EXPECT_EQ(green(2, 3), 247);
    EXPECT_EQ(map[0] >> 16, 0xff00);

    EXPECT_EQ(build_feather_map(square, {{1, 0.5, 1}}, 1, 2),
              (std::vector<uint32_t>{0xff00ff80, 0xff00ff80}));
    const auto error = [&](std::vector<FeatherPoint> bad, std::vector<Point> outline) {
        return build_feather_map(outline, std::move(bad), 1, 1).error();
    };
    EXPECT_EQ(error({{1, 1, 1}, {0, 1, 1}}, square), "중복된 페더 조절점");
    EXPECT_EQ(error({{0.5, 1.5, 1}}, square), "페더 조절점 위치 또는 배율");
    EXPECT_EQ(error({{0.5, 1, 1}, {0, 1, 1}}, {{1, 1}, {1, 1}}), "길이가 없는 페더 경로");
}

}  // namespace
}  // namespace stage
