/*
 * Tests fill rules, boolean operations and offsets in two ways. Squares with areas that can be
 * worked out by hand check the number of contours and the signed area, in which holes count as
 * negative. Random tangles then compare the result at many points with what winding numbers and
 * edge distances of the input predict. The fixture supplies the tangles and both of these
 * predictions.
 */
#include "curve/overlay.h"

#include <gmock/gmock.h>

#include <random>

#include "curve/measure.h"
#include "curve/stroke/offset.h"
#include "curve/testing.h"

namespace stage {
namespace {

// Runs along x first, which gives a positive area. `turned` runs along y first, so the area is
// negative and the square can serve as a hole in another one.
Path square(double x, double y, double size, bool turned = false) {
    Path path;
    path.move_to({x, y});
    path.line_to(turned ? Point{x, y + size} : Point{x + size, y});
    path.line_to({x + size, y + size});
    path.line_to(turned ? Point{x + size, y} : Point{x, y + size});
    path.close();
    return path;
}

Path operator+(Path a, const Path& b) {
    a.append(b);
    return a;
}

struct Found {
    size_t contours;
    double area;
    bool operator==(const Found&) const = default;
};
void PrintTo(const Found& found, std::ostream* out) {
    *out << found.contours << " of " << found.area;
}
// The area is signed, so a hole that turned the wrong way would add to it instead of reducing it,
// and the comparison would fail.
Found found(const Path& path) {
    return {split_subpaths(path).size(), signed_area(path)};
}

// The two squares overlap in 25, so together they cover 200 - 25 = 175, or 150 if the shared part
// is left out. The square hole leaves 100 - 16 = 84. The loops of the eight turn opposite ways and
// their areas cancel in the input; the result has two triangles of 25, both positive.
TEST(Overlay, FillRules) {
    const Path two = square(0, 0, 10) + square(5, 5, 10), opposed = square(0, 0, 10) + square(2, 2, 4, true);
    Path eight, lines;
    eight.move_to({0, 0});
    for (const Point p : {Point{10, 10}, {10, 0}, {0, 10}}) eight.line_to(p);
    lines.move_to({0, 0});
    lines.line_to({5, 5});
    // The members are references. Temporary squares given in the braces live as long as `cases`
    // does.
    const struct {
        const char* name;
        const Path& path;
        FillRule rule;
        Found expected;
    } cases[] = {
        {"one outline", two, FillRule::NonZero, {1, 175}},
        {"a hole where both lie", two, FillRule::EvenOdd, {2, 150}},
        {"a hole stays", opposed, FillRule::NonZero, {2, 84}},
        {"turns the right way", square(0, 0, 10), FillRule::Positive, {1, 100}},
        {"turns the other way", square(0, 0, 10, true), FillRule::Positive, {0, 0}},
        {"figure eight", eight, FillRule::NonZero, {2, 50}},
        {"only lines", lines, FillRule::NonZero, {0, 0}},
    };
    // The areas can be compared exactly because these coordinates fall on the grid without
    // rounding.
    for (const auto& c : cases) EXPECT_EQ(found(*simplify_path(c.path, c.rule, 0.1)), c.expected) << c.name;
}

// The difference is 100 - 25 = 75. Xor leaves two corner pieces of 75 that touch only in points,
// hence two contours. The empty path stands for a region without contours.
TEST(Overlay, Booleans) {
    const Path a = square(0, 0, 10), b = square(5, 5, 10), inner = square(2, 2, 4), none;
    const struct {
        const char* name;
        const Path &a, &b;
        OverlayRule how;
        Found expected;
    } cases[] = {
        {"union", a, b, OverlayRule::Union, {1, 175}},
        {"intersection", a, b, OverlayRule::Intersect, {1, 25}},
        {"difference", a, b, OverlayRule::Difference, {1, 75}},
        {"hole", a, inner, OverlayRule::Difference, {2, 84}},
        {"xor", a, b, OverlayRule::Xor, {2, 150}},
        {"minus nothing", a, none, OverlayRule::Difference, {1, 100}},
        {"within nothing", a, none, OverlayRule::Intersect, {0, 0}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(found(*boolean_paths(c.a, c.b, c.how, FillRule::NonZero, 0.1)), c.expected) << c.name;
}

// Round numbers stay round, even far from the origin.
TEST(Overlay, KeepsCoordinates) {
    // Half the box is 500, so the scale is 2^20. The corners lie exactly 500 from the centre and
    // survive the way to the grid and back. The result may start at another corner, so the order
    // is ignored.
    const Path path = *simplify_path(square(99'999'000, -50.25, 1000), FillRule::NonZero, 0.1);
    EXPECT_THAT(path.points, ::testing::UnorderedElementsAreArray(square(99'999'000, -50.25, 1000).points));
}

// Moving the square out by 2 adds four strips of 20, which makes 180, plus the corners: 4 · 4 for
// miters, 4 · 2 for bevels, and a full circle of radius 2 for round joins. A right angle has a
// miter ratio of about 1.414, so a limit of 1.4 turns it into a bevel.
TEST(Offset, GrowsAndShrinks) {
    const Polylines plain = *path_to_contours(square(0, 0, 10), 0.1);
    // The frame has a hole 4 wide and walls 3 thick. Moving out by 1 gives 12² - 2², while 2.5
    // closes the hole, whose half width is 2. Moving in by 1.6 eats 3.2 of each wall, so nothing
    // is left.
    const Polylines frame = *path_to_contours(square(0, 0, 10) + square(3, 3, 4, true), 0.1);
    const double pi = 3.14159265;
    const struct {
        const char* name;
        const Polylines& region;
        double distance;
        OffsetStyle style;
        size_t contours;
        double area;
    } cases[] = {
        {"miter", plain, 2, {}, 1, 196},
        {"bevel", plain, 2, {.join = Join::Bevel}, 1, 180 + 4 * 2},
        {"miter over its limit", plain, 2, {.miter_limit = 1.4}, 1, 188},
        {"round", plain, 2, {.join = Join::Round, .round_step = 0.01}, 1, 180 + pi * 4},
        {"shrinks", plain, -2, {.join = Join::Round}, 1, 36},
        {"shrinks away", plain, -5.1, {}, 0, 0},
        {"hole shrinks", frame, 1, {}, 2, 144 - 4},
        {"hole closes", frame, 2.5, {}, 1, 225},
        {"hole grows", frame, -1, {}, 2, 64 - 36},
        {"frame vanishes", frame, -1.6, {}, 0, 0},
        {"not at all", frame, 0, {}, 2, 84},
    };
    for (const auto& c : cases) {
        const Polylines grown = offset_contours(c.region, c.distance, c.style);
        EXPECT_EQ(grown.size(), c.contours) << c.name;
        EXPECT_NEAR(signed_area(polylines_to_path(grown)), c.area, 0.01) << c.name;
    }
}

// Tangled polygons, where winding numbers and distances alone tell which points are covered.
class Tangles : public ::testing::Test {
  protected:
    // A fixed seed, and a new fixture for each test, so a failing round can be repeated.
    std::mt19937 random{3};
    std::uniform_real_distribution<double> place{-20, 120};

    // Braces evaluate from left to right, so x takes the first number and y the second.
    Point point() { return {place(random), place(random)}; }
    Polylines tangle() {
        Polylines lines;
        // The limit is drawn anew before each round. The first two rounds are certain and a fifth
        // is impossible, so there are 2 to 4 polygons, with 3 to 10 points each by the same
        // reasoning.
        for (size_t i = 0; i < 2 + random() % 3; ++i) {
            for (size_t k = 0; k < 3 + random() % 8; ++k) lines.points.push_back(point());
            lines.end_line(true);
        }
        return lines;
    }
    static double distance_to_edge(const Polylines& lines, Point p) {
        double best = 1e300;
        const Path path = polylines_to_path(lines);
        for (const PathSegment& edge : segments(path))
            best = std::min(best, nearest_point(edge, p).distance_squared);
        return std::sqrt(best);
    }
    static bool filled(const Polylines& lines, Point p, FillRule rule) {
        const int turns = testing::winding(lines, p);
        // An odd negative number leaves -1, so the remainder is compared with 0 and not with 1.
        return rule == FillRule::EvenOdd    ? turns % 2 != 0
               : rule == FillRule::Positive ? turns > 0
                                            : turns != 0;
    }
};

TEST_F(Tangles, Overlay) {
    for (int i = 0; i < 300; ++i) {
        // 3 and 4 share no factor, so the 300 rounds go through the 12 pairs of rules 25 times
        // each.
        const FillRule rule = FillRule(i % 3);
        const OverlayRule how = OverlayRule(i % 4);
        const Polylines a = tangle(), b = tangle(), both = overlay_contours(a, b, how, rule);
        for (int k = 0; k < 50; ++k) {
            const Point p = point();
            // Rounding to the grid may move an edge slightly, so points right beside one prove
            // nothing.
            if (std::min(distance_to_edge(a, p), distance_to_edge(b, p)) < 1e-3) continue;
            const bool in_a = filled(a, p, rule), in_b = filled(b, p, rule);
            const bool expected[] = {in_a && in_b, in_a || in_b, in_a && !in_b, in_a != in_b};
            // The winding number must be exactly 1 or 0. This also checks that contours of the
            // result don't overlap and turn the right way.
            EXPECT_EQ(testing::winding(both, p), expected[int(how)]) << i;
        }
    }
}

TEST_F(Tangles, Offset) {
    for (int i = 0; i < 300; ++i) {
        const double distance = std::array{0.5, 6.0, 40.0, -0.5, -3.0, -10.0}[size_t(i % 6)];
        // Resolving the tangle first gives a region without overlaps, so its edges are true
        // borders and the distance to them is meaningful.
        const Polylines region = overlay_contours(tangle(), FillRule::EvenOdd);
        const Polylines moved = offset_contours(region, distance, {.join = Join::Round, .round_step = 0.02});
        for (int k = 0; k < 50; ++k) {
            const Point p = point();
            const double gap = distance_to_edge(region, p);
            // The moved border lies where `gap` equals the distance. Round corners are only
            // approximated, so points close to it are skipped.
            if (std::abs(gap - std::abs(distance)) < 0.01) continue;
            const bool inside = testing::winding(region, p) != 0, near = gap < std::abs(distance);
            // Growing by 6 covers an outside point with a gap of 4; shrinking by 3 uncovers an
            // inside point with a gap of 2.
            EXPECT_EQ(testing::winding(moved, p), distance > 0 ? inside || near : inside && !near) << i;
        }
    }
}

}  // namespace
}  // namespace stage
