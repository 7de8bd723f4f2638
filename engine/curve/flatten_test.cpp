/*
 * Checks the conversion of curves into straight lines: how far the lines stray from the curve, how
 * many points they need, and which scales, coordinates and sizes are refused. The curve test runs
 * two flatteners over the same path and judges both with one sampling helper. The other tests
 * compare hand-counted points, and values right at a limit with values just past it.
 */
#include "curve/flatten.h"

#include <gmock/gmock.h>

#include "curve/measure.h"

namespace stage {
namespace {

// Takes 1001 evenly spaced values of t, finds the distance from each to the closest line, and
// returns the largest. With fewer than two points `best` stays at 1e300, so an empty result fails
// the tolerance check instead of passing it.
double farthest(const PathSegment& curve, std::span<const Point> lines) {
    double worst = 0;
    for (int i = 0; i <= 1000; ++i) {
        const Point p = evaluate(curve, i / 1000.0);
        double best = 1e300;
        for (size_t k = 1; k < lines.size(); ++k)
            best = std::min(best, nearest_point(line_segment(lines[k - 1], lines[k]), p).distance_squared);
        worst = std::max(worst, std::sqrt(best));
    }
    return worst;
}

TEST(Flatten, KeepsToTheTolerance) {
    const PathSegment curves[] = {
        {Verb::Quad, {{0, 0}, {500, 1000}, {1000, 0}}},
        {Verb::Quad, {{0, 0}, {900, 30}, {100, 0}}},
        {Verb::Quad, {{0, 0}, {900, 0}, {100, 0}}},  // turns back: its tip must not get lost
        {Verb::Cubic, {{0, 0}, {0, 552}, {448, 1000}, {1000, 1000}}},
        {Verb::Cubic, {{0, 0}, {1000, 1000}, {0, 1000}, {1000, 0}}},
        {Verb::Cubic, {{0, 0}, {2000, 1000}, {-1000, 1000}, {1000, 0}}},
    };
    for (const PathSegment& curve : curves) {
        SCOPED_TRACE(&curve - curves);
        Path path;
        path.move_to(curve.start());
        append_segment(path, curve);
        for (const double tolerance : {1.0, 0.08}) {
            Polylines fast;
            flatten_path(path, {}, tolerance, fast);
            const auto few = *flatten_path_checked(path, tolerance);
            EXPECT_LE(farthest(curve, fast[0]), tolerance);
            // The checked version may exceed the tolerance by a tenth, while the fast one above
            // gets no such allowance.
            EXPECT_LE(farthest(curve, few), tolerance * 1.1);
            EXPECT_LE(few.size(), fast.points.size() + 2);
            EXPECT_EQ(few.back(), curve.end());
        }
    }
}

TEST(Flatten, PointsOfSubpaths) {
    const auto count = [](bool back, bool closed) {
        Path path;
        path.move_to({0, 0});
        // (9, 0) comes twice in a row but counts once. With the way back to the start an open path
        // has 5 points; closing it drops the repeated start, which leaves 4.
        for (const Point p : {Point{9, 0}, {9, 0}, {9, 9}, {0, 9}}) path.line_to(p);
        if (back) path.line_to({0, 0});
        if (closed) path.close();
        return flatten_path_checked(path, 0.1)->size();
    };
    EXPECT_EQ(count(true, true), 4);
    EXPECT_EQ(count(true, false), 5);
    EXPECT_EQ(count(false, true), 4);
    EXPECT_TRUE(flatten_path_checked(Path{}, 0.1)->empty());
}

TEST(Flatten, Limits) {
    const double infinity = std::numeric_limits<double>::infinity();
    EXPECT_EQ(flatten_tolerance_for_transform(Affine::scale(65536, 1), 1), 0.08 / 65536);
    // Shrinking doesn't loosen the tolerance: it stays at 0.08, as for scale 1.
    EXPECT_EQ(flatten_tolerance_for_transform(Affine::scale(0.5, 0.5), 1), 0.08);
    EXPECT_NEAR(*flatten_tolerance_for_transform(Affine::rotate(1), 2), 0.04, 1e-15);
    for (const double scale : {65536.5, infinity, -infinity, std::nan("")})
        EXPECT_EQ(flatten_tolerance_for_transform(Affine::scale(scale, 1), 1).error(),
                  "경로 근사 확대율 한도 초과");

    Path path;
    path.move_to({1e8, -1e8});
    // With the move this makes exactly a million points, and the first one lies right on the
    // coordinate limit. One more line therefore breaks the limit on the count alone. Points in a
    // straight row aren't merged, or the size below would be smaller.
    for (int i = 1; i < 1'000'000; ++i) path.line_to({double(i), 0});
    EXPECT_TRUE(check_path_limits(path));
    EXPECT_EQ(flatten_path_checked(path, 0.1)->size(), 1'000'000);
    path.line_to({-1, 0});
    EXPECT_EQ(check_path_limits(path).error(), "경로 좌표 또는 원소 수 초과");
    EXPECT_EQ(flatten_path_checked(path, 0.1).error(), "경로를 펼친 점 수 초과");
    for (const double bad : {100'000'001.0, infinity, std::nan("")}) {
        Path one;
        one.move_to({0, bad});
        EXPECT_FALSE(check_path_limits(one));
    }
    EXPECT_TRUE(check_path_limits(Path{}));
}

}  // namespace
}  // namespace stage
