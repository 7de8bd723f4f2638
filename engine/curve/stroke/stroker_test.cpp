/*
 * Strokes paths and judges the finished outlines from outside, by winding number, signed area and
 * bounding box. The first test draws random paths and compares the winding number of random points
 * with their distance from the path, so it needs no expected shape. The other tests use small
 * shapes whose area and box can be worked out by hand. Nearly everything goes through the overload
 * that takes its caps from the style.
 */
#include "curve/stroke/stroker.h"

#include <gmock/gmock.h>

#include <random>

#include "curve/measure.h"
#include "curve/testing.h"

namespace stage {
namespace {

using testing::winding;

double distance_to(PathView path, Point p) {
    // Compares squared distances, so one root at the end is enough.
    double best = 1e300;
    for (const PathSegment& segment : segments(path))
        best = std::min(best, nearest_point(segment, p).distance_squared);
    return std::sqrt(best);
}

// Paths of any size compared with the pen, some with a curve that runs along itself.
Path random_path(std::mt19937& random, double size, bool closed) {
    std::uniform_real_distribution<double> place(0, size);
    const auto point = [&] { return Point{place(random), place(random)}; };
    Path path;
    path.move_to(point());
    for (int i = 0; i < 4; ++i) {
        const int kind = int(random() % 4);
        const Point from = path.points.back(), to = point();
        if (kind == 0) path.line_to(to);
        if (kind == 1) path.quad_to(point(), to);
        if (kind == 2) path.cubic_to(point(), point(), to);
        // Both control points lie on the line through the ends, at 1.7 and -0.7 of the way. The
        // curve therefore runs to about 0.65 of the way, back to about 0.35 and on to the end,
        // with two sharp reversals.
        if (kind == 3) path.cubic_to(lerp(from, to, 1.7), lerp(from, to, -0.7), to);
    }
    if (closed) path.close();
    return path;
}

// With round joins and caps a stroke covers everything within half its width, whatever the path does.
TEST(Stroker, CoversWhatLiesWithinHalfTheWidth) {
    std::mt19937 random(7);
    const double tolerance = 0.05;
    Polylines outline;
    int inside = 0;
    // The periods 2, 3 and 5 share no factor, so the 30 combinations of size, closing and width
    // step come up 20 times each.
    for (int i = 0; i < 600; ++i) {
        const double size = i % 2 ? 100 : 10;
        const Path path = random_path(random, size, i % 3 == 0);
        StrokeStyle style;
        style.width = i % 5 < 2 ? 60 : i % 5 < 4 ? 8 : 1;
        style.join = Join::Round;
        style.cap = Cap::Round;
        outline.clear();
        stroke_path(path, style, {}, tolerance, outline);
        std::uniform_real_distribution<double> place(-style.width / 2, size + style.width / 2);
        for (int k = 0; k < 100; ++k) {
            const Point p{place(random), place(random)};
            const double beyond = distance_to(path, p) - style.width / 2;
            // Near the border the flattened outline may lie on either side of the point, so no
            // answer is expected there.
            if (std::abs(beyond) <= 2 * tolerance) continue;
            const int turns = winding(outline, p);
            EXPECT_EQ(turns != 0, beyond < 0)
                << "path " << i << ", " << p.x << " " << p.y << " beyond " << beyond;
            // Without a mirroring transform a negative number would mean an outline that turns the
            // wrong way, which the test for nonzero above would let pass.
            EXPECT_GE(turns, 0);
            inside += beyond < 0;
        }
    }
    // Keeps the test from passing merely because nearly all of its points missed the strokes.
    EXPECT_GT(inside, 10000);
}

struct StrokeCase {
    const char* name;
    Path path;
    StrokeStyle style;
    // The sum over all outlines, so what is covered twice counts twice and a hole counts as
    // negative.
    double area;
    Box box;
};

Path polyline(std::initializer_list<Point> points, bool closed) {
    Path path;
    // Equal points are kept, so {5, 5} twice gives a line without length, which is drawn as a dot.
    for (const Point& p : points) path.empty() ? path.move_to(p) : path.line_to(p);
    if (closed) path.close();
    return path;
}

TEST(Stroker, JoinsAndCaps) {
    const Path line = polyline({{0, 0}, {10, 0}}, false),
               corner = polyline({{0, 0}, {10, 0}, {10, 10}}, false);
    const Path square = polyline({{0, 0}, {10, 0}, {10, 10}, {0, 10}}, true);
    const Path back = polyline({{0, 0}, {10, 0}, {0, 0}}, false), point = polyline({{5, 5}, {5, 5}}, false);
    const double pi = 3.14159265;
    // At the corner two strips of 20 share a square of 1 on the inner side, which leaves 39. The
    // outer wedge adds 1 for a miter, 0.5 for a bevel and pi / 4 for a round join. A right angle
    // needs a miter limit of about 1.414, so 1.4 turns it into a bevel. The closed square is 12 *
    // 12 - 8 * 8 = 80.
    const StrokeCase cases[] = {
        {"butt", line, {.width = 2}, 20, {{0, -1}, {10, 1}}},
        {"square cap", line, {.width = 2, .cap = Cap::Square}, 24, {{-1, -1}, {11, 1}}},
        {"round cap", line, {.width = 2, .cap = Cap::Round}, 20 + pi, {{-1, -1}, {11, 1}}},
        {"miter", corner, {.width = 2}, 40, {{0, -1}, {11, 10}}},
        {"miter over its limit", corner, {.width = 2, .miter_limit = 1.4}, 39.5, {{0, -1}, {11, 10}}},
        {"bevel", corner, {.width = 2, .join = Join::Bevel}, 39.5, {{0, -1}, {11, 10}}},
        {"round join", corner, {.width = 2, .join = Join::Round}, 39 + pi / 4, {{0, -1}, {11, 10}}},
        {"closed", square, {.width = 2}, 80, {{-1, -1}, {11, 11}}},
        {"turns back round", back, {.width = 2, .join = Join::Round}, 40 + pi / 2, {{0, -1}, {11, 1}}},
        {"point, butt", point, {.width = 2}, 0, {}},
        {"point, square", point, {.width = 2, .cap = Cap::Square}, 4, {{4, 4}, {6, 6}}},
        {"point, round", point, {.width = 2, .cap = Cap::Round}, pi, {{4, 4}, {6, 6}}},
        {"no width", line, {.width = 0}, 0, {}},
    };
    for (const StrokeCase& c : cases) {
        Polylines out;
        stroke_path(c.path, c.style, {}, 1e-5, out);
        double area = 0;
        Box box;
        for (size_t i = 0; i < out.size(); ++i) area += signed_area(out[i]);
        for (const Point& p : out.points) box.add(p);
        EXPECT_NEAR(area, c.area, 1e-3) << c.name;
        EXPECT_EQ(box.empty(), c.box.empty()) << c.name;
        if (box.empty()) continue;
        EXPECT_LT(distance(box.min, c.box.min) + distance(box.max, c.box.max), 1e-3) << c.name;
    }
}

// The pen's width is measured in the path's own units, and it slants with them.
TEST(Stroker, TransformsTheOutline) {
    Polylines out;
    stroke_path(polyline({{0, 0}, {10, 0}}, false), {.width = 2}, Affine::scale(3, 10), 0.1, out);
    Box box;
    for (const Point& p : out.points) box.add(p);
    EXPECT_EQ(box, (Box{{0, -10}, {30, 10}}));
}

// The ends of a curve are cut at a right angle to the curve, not to its first line.
TEST(Stroker, CapsFollowTheTangent) {
    Path arc;
    arc.move_to({0, 0});
    arc.quad_to({0, 50}, {50, 50});
    Polylines out;
    stroke_path(arc, {.width = 20}, {}, 0.5, out);
    Box box;
    for (const Point& p : out.points) box.add(p);
    // The curve starts straight along y and ends straight along x, so its cuts lie exactly on y =
    // 0 and x = 50. A cut across the first or last line would slant and stick out.
    EXPECT_EQ(box.min.y, 0);
    EXPECT_EQ(box.max.x, 50);
}

}  // namespace
}  // namespace stage
