/*
 * Checks that walking, splitting and reversing paths agree on implied closing lines, on segments
 * after a Close and on lone Moves, and that an affine map can be undone. Path points are only
 * copied, not computed, so they can be compared exactly.
 */
#include "curve/path.h"

#include <gmock/gmock.h>

#include "curve/segment.h"

namespace stage {
namespace {

TEST(Path, SegmentsIncludeImpliedLines) {
    Path path;
    path.move_to({0, 0});
    path.line_to({1, 0});
    path.quad_to({2, 0}, {2, 1});
    path.close();
    path.line_to({5, 5});  // continues from the start
    // A Move without segments gives nothing to walk over, but still a subpath with one point.
    path.move_to({9, 9});
    path.move_to({7, 7});
    path.line_to({8, 8});
    path.line_to({7, 7});
    path.close();  // is there already
    std::vector<std::pair<Point, Point>> ends;
    for (const PathSegment& s : segments(path)) ends.emplace_back(s.start(), s.end());
    const std::vector<std::pair<Point, Point>> expected{{{0, 0}, {1, 0}}, {{1, 0}, {2, 1}}, {{2, 1}, {0, 0}},
                                                        {{0, 0}, {5, 5}}, {{7, 7}, {8, 8}}, {{8, 8}, {7, 7}}};
    EXPECT_EQ(ends, expected);

    const auto subpaths = split_subpaths(path);
    ASSERT_EQ(subpaths.size(), 3);
    // Move, Line, Quad, Close and the Line after the Close, as no Move came between.
    EXPECT_EQ(subpaths[0].verbs.size(), 5);
    EXPECT_EQ(subpaths[1].points.size(), 1);
    EXPECT_TRUE(subpaths[2].closed());
    EXPECT_TRUE(split_subpaths(PathView{}).empty());
}

TEST(Path, ReversesTwiceToItself) {
    Path path;
    path.move_to({0, 0});
    path.line_to({4, 0});
    path.cubic_to({5, 0}, {6, 1}, {6, 2});
    path.move_to({10, 10});
    path.quad_to({12, 10}, {12, 12});
    path.line_to({10, 12});
    path.close();
    const Path reversed = reverse_subpaths(path);
    Path expected;
    expected.move_to({6, 2});
    expected.cubic_to({6, 1}, {5, 0}, {4, 0});
    expected.line_to({0, 0});
    expected.move_to({10, 10});
    // The closing line from (10, 12) to (10, 10) was implied and is now written out. The quad ends
    // at the start itself, so the Close adds no further line.
    expected.line_to({10, 12});
    expected.line_to({12, 12});
    expected.quad_to({12, 10}, {10, 10});
    expected.close();
    EXPECT_EQ(reversed, expected);
    // On the way back the first line is dropped, because the Close implies it again.
    EXPECT_EQ(reverse_subpaths(reversed), path);
}

TEST(Affine, InverseAndScale) {
    const Affine m = Affine::translate({3, 4}) * Affine::rotate(0.7) * Affine::scale(2, -5);
    const Point p{11, -7}, back = inverse(m) * (m * p);
    EXPECT_LT(distance(p, back), 1e-12);
    // Rotation and translation stretch nothing, and the sign of -5 only mirrors.
    EXPECT_NEAR(largest_scale(m), 5, 1e-12);
}

}  // namespace
}  // namespace stage
