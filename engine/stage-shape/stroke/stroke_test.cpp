// Tests the outlines of strokes: where they lie, and how dashes and widths follow the path.
#include <gmock/gmock.h>

#include "curve/measure.h"
#include "curve/testing.h"
#include "stage-shape/geometry.h"
#include "stage-shape/stroke/outline.h"
#include "stage-shape/stroke/width.h"

namespace stage {
namespace {

Path lines(std::initializer_list<Point> points, bool closed = false) {
    Path path;
    for (const Point& p : points) path.empty() ? path.move_to(p) : path.line_to(p);
    if (closed) path.close();
    return path;
}

StrokeOutline outline(const Path& path, const StrokeSpec& stroke, bool needs_outline,
                      const PathSource* source = nullptr) {
    // Each call counts its dashes from 0, so tests don't share a limit. A failed build is reported
    // and gives an empty outline, which lets the test go on.
    uint64_t dashes = 0;
    auto built = build_stroke_outline(path, stroke, {0.01, source, needs_outline, dashes});
    EXPECT_TRUE(built);
    return built ? *std::move(built) : StrokeOutline{};
}
// Only for paths without overlaps.
double area(const Path& path) {
    return signed_area(path);
}

// Looks up the winding number at single points instead of comparing contours, so the test doesn't
// depend on how a marker is divided into segments.
TEST(Stroke, MarkersAtEnds) {
    const Path line = lines({{0, 0}, {100, 0}});
    const auto covers = [&](StrokeCap end, Point at) {
        StrokeSpec stroke{.style = {.width = 2}};
        stroke.extras.end_cap = end;
        return testing::winding(outline(line, stroke, true).path, at) > 0;
    };
    // A point inside each marker, and one just outside.
    const struct {
        // The line ends at x = 100 and its edges lie at y = 1 and -1. A square cap therefore
        // reaches 101, while a round one misses (100.9, 0.9), which is about 1.27 from the end.
        StrokeCap cap;
        Point inside, outside;
    } cases[] = {
        {StrokeCap::Butt, {99.9, 0.9}, {100.1, 0}},
        {StrokeCap::Round, {100.9, 0}, {100.9, 0.9}},
        {StrokeCap::Square, {100.9, 0.9}, {101.1, 0}},
        {StrokeCap::ArrowLines, {94, 6}, {94, 3}},
        {StrokeCap::ArrowEquilateral, {90.1, 5.6}, {99, 0.9}},
        {StrokeCap::TriangleFilled, {99.9, 5.6}, {92, 2.5}},
        {StrokeCap::CircleFilled, {105.2, 0}, {104.5, 4.5}},
        {StrokeCap::DiamondFilled, {105.6, 0}, {104, 4}},
    };
    for (const auto& c : cases) {
        EXPECT_TRUE(covers(c.cap, c.inside)) << int(c.cap);
        EXPECT_FALSE(covers(c.cap, c.outside)) << int(c.cap);
        // Whatever the marker takes away at the end, the middle of the line must remain.
        EXPECT_TRUE(covers(c.cap, {50, 0.9})) << int(c.cap);
    }
}

// Without a need for an outline, dashes are cut out of the path but not turned into areas, so
// their points can be compared directly.
TEST(Stroke, PlainDashesStayAStroke) {
    const auto dashes = [](const Path& path, std::vector<double> lengths, double offset, bool fit) {
        StrokeSpec stroke{.style = {.dashes = std::move(lengths), .dash_offset = offset}};
        stroke.extras.fit_dashes = fit;
        stroke.extras.close_open = !fit;
        const StrokeOutline built = outline(path, stroke, false);
        // The style must come back without dashes, or the painter would dash the pieces again.
        EXPECT_TRUE(built.stroke && built.stroke->dashes.empty());
        std::vector<std::vector<Point>> pieces;
        for (const PathView& piece : split_subpaths(built.path))
            pieces.emplace_back(piece.points.begin(), piece.points.end());
        return pieces;
    };
    using Pieces = std::vector<std::vector<Point>>;
    const Path line = lines({{0, 0}, {10, 0}}),
               square = lines({{0, 0}, {100, 0}, {100, 100}, {0, 100}}, true);
    // An offset of 1 skips the first unit of the pattern. The dash of 3 is cut to 0 to 2, then
    // come 4 to 7 and the start of a third at 9.
    EXPECT_EQ(dashes(line, {3, 2}, 1, false),
              (Pieces{{{0, 0}, {2, 0}}, {{4, 0}, {7, 0}}, {{9, 0}, {10, 0}}}));
    // The period is 5, so offsets of -9 and 1 differ by two whole periods.
    EXPECT_EQ(dashes(line, {3, 2}, -9, false), dashes(line, {3, 2}, 1, false));
    // A single length is used for both dashes and gaps.
    EXPECT_EQ(dashes(line, {4}, 0, false), (Pieces{{{0, 0}, {4, 0}}, {{8, 0}, {10, 0}}}));
    // A dash across the start of a closed path is one piece.
    EXPECT_EQ(dashes(square, {150, 50}, 100, false),
              (Pieces{{{100, 0}, {100, 100}, {50, 100}}, {{0, 100}, {0, 0}, {50, 0}}}));

    // Each side gets three periods of 33.3, and a dash goes around each corner.
    const Pieces fitted = dashes(square, {20, 10}, 0, true);
    ASSERT_EQ(fitted.size(), 12);
    // Every third dash goes around a corner and has a point there, so it has three points instead
    // of two.
    for (size_t i = 0; i < fitted.size(); ++i) EXPECT_EQ(fitted[i].size(), i % 3 == 2 ? 3 : 2) << i;
    // The ratio of dash to gap is kept, so a dash gets two thirds of a period: 100 / 3 * 2 / 3 =
    // 200 / 9.
    EXPECT_NEAR(distance(fitted[0][0], fitted[0][1]), 200.0 / 9, 1e-9);
    EXPECT_EQ(fitted[2][1], (Point{100, 0}));
}

// Each expected area is the larger rectangle minus the hole. The widths are given as top, right,
// bottom and left.
TEST(Stroke, SideWidths) {
    const auto border = [](source::Rect rect, StrokeAlign align, SideWidths widths) {
        const PathSource source{rect};
        StrokeSpec stroke{.style = {}, .align = align};
        stroke.extras.sides = widths;
        return outline(build_shape_source_path(source).value(), stroke, true, &source).path;
    };
    const source::Rect rect{{50, 25}, 100, 50};
    // Half of each 10 goes outwards and half inwards, which makes the heights 60 and 40.
    EXPECT_NEAR(area(border(rect, StrokeAlign::Center, {10, 0, 10, 0})), 100 * 60 - 100 * 40, 1e-9);
    // Left and right add 4 + 2 to the width, top and bottom add 1 + 3 to the height. The next case
    // takes the same amounts away.
    EXPECT_NEAR(area(border(rect, StrokeAlign::Outside, {1, 2, 3, 4})), 106 * 54 - 100 * 50, 1e-9);
    EXPECT_NEAR(area(border(rect, StrokeAlign::Inside, {1, 2, 3, 4})), 100 * 50 - 94 * 46, 1e-9);
    // Sides of 60 and 40 meet in a width of 100, so there is no hole and the whole rectangle is
    // covered.
    EXPECT_NEAR(area(border(rect, StrokeAlign::Inside, {1, 60, 1, 40})), 100 * 50, 1e-9);
    // Equal sides take the route of an ordinary stroke with double width, and must still give the
    // same area as a border.
    EXPECT_NEAR(area(border(rect, StrokeAlign::Outside, {5, 5, 5, 5})), 110 * 60 - 100 * 50, 1e-6);
    // If one side has no width, the hole must not be cut off at its corner.
    source::Rect round = rect;
    round.corners = {10, 10, 10, 10};
    // The top takes the whole vertical radius of 10 and leaves 10 by 0, which has to become a
    // sharp corner. The point lies just below the border, close to the right side.
    EXPECT_EQ(testing::winding(border(round, StrokeAlign::Inside, {10, 0, 0, 0}), {98, 11}), 0);
    // Smoothed corners follow the path's own curve where the border lies on the path.
    round.smoothing = 1;
    // A top of 60 is more than the height of 50, so the border covers the whole shape, smoothed
    // corners included.
    const double whole = area(build_shape_source_path({round}).value());
    EXPECT_NEAR(area(border(round, StrokeAlign::Inside, {60, 1, 1, 1})), whole, 1);
}

TEST(Stroke, TaperProfile) {
    // Finds the sample at a position. The result is -1 if there is none, which no valid profile in
    // these cases gives, so a missing sample also fails the test.
    const auto factor = [](const TaperProfile& profile, double at) {
        const std::vector<WidthPoint> points = build_taper_profile(profile, 100).value();
        for (const WidthPoint& point : points)
            if (std::abs(point.position - at) < 1e-12) return point.factor;
        return -1.0;
    };
    // Without tapers and waves, only the two ends remain.
    EXPECT_EQ(build_taper_profile({}, 100)->size(), 2);
    const TaperProfile wave{{}, {}, 0.5, 10, 90};
    // Ten waves of 32 steps make 320 steps, with 319 positions between the two ends.
    EXPECT_EQ(build_taper_profile(wave, 100)->size(), 2 + 319);
    // A phase of 90 degrees starts at the crest: 1 + 0.5 * 1.
    EXPECT_DOUBLE_EQ(factor(wave, 0), 1.5);
    EXPECT_DOUBLE_EQ(factor({{0.5, 0.2, 0}, {}}, 0.125), 0.4);
    // The distance from the end is 0.125, a quarter of the taper, and full ease gives e * e * (3 -
    // 2 * e) with e = 0.25.
    EXPECT_DOUBLE_EQ(factor({{}, {0.5, 0, 1}}, 0.875), 0.25 * 0.25 * 2.5);
    const auto error = [](const TaperProfile& profile, double length) {
        return fmt_shape_part_error(build_taper_profile(profile, length).error());
    };
    EXPECT_EQ(error({}, 0), "도형 입력 오류: 선 길이");
    EXPECT_EQ(error({{1.5, 0, 0}, {}}, 1), "도형 입력 오류: 테이퍼 길이, 완화 또는 굵기");
    // One wave more than the limit fails, and exactly 2048 waves still pass below.
    EXPECT_EQ(error({{}, {}, 1, 1, 0}, 2049), "도형 입력 오류: 물결 크기, 위상 또는 파장");
    EXPECT_TRUE(build_taper_profile({{}, {}, 1, 1, 0}, 2048));
}

TEST(Stroke, VariableWidth) {
    const auto stroke = [](const Path& path, const StrokeStyle& style, std::vector<WidthPoint> widths) {
        return build_variable_stroke(path, style, widths, 0.01).value();
    };
    const Path line = lines({{0, 0}, {100, 0}});
    // The width grows evenly from 0 to 10 over a length of 100, which makes a triangle with an
    // area of 500.
    const std::vector<WidthPoint> wedge{{0, 0}, {1, 1}};
    double sum = 0;
    const Polylines solid = stroke(line, {.width = 10}, wedge);
    for (size_t i = 0; i < solid.size(); ++i) sum += signed_area(solid[i]);
    EXPECT_NEAR(sum, 500, 1e-9);
    const Polylines dashed = stroke(line, {.dashes = {25, 25}, .width = 10}, wedge);
    ASSERT_EQ(dashed.size(), 2);
    // The second dash runs from 50 to 75, where the width grows from 5 to 7.5, so 6.25 on average.
    EXPECT_NEAR(signed_area(dashed[1]), 25 * 6.25, 1e-9);

    // Joins and caps of an open path. A closed one has a join at its start instead.
    const struct {
        // Half the width is 5, and the outer side of the corner is at the upper right. A miter
        // ends at (105, -5), a bevel crosses the diagonal at (102.5, -2.5), and a round join
        // crosses it at about (103.54, -3.54).
        Join join;
        Cap cap;
        Point inside, outside;
    } cases[] = {
        {Join::Miter, Cap::Butt, {104.9, -4.9}, {-0.1, 0}},
        {Join::Bevel, Cap::Square, {102.4, -2.4}, {102.6, -2.6}},
        {Join::Round, Cap::Round, {103.4, -3.4}, {103.6, -3.6}},
        {Join::Round, Cap::Round, {-4.9, 0}, {-4, -4}},
        {Join::Round, Cap::Square, {-4.9, 4.9}, {-5.1, 0}},
    };
    // A single width point applies to the whole path.
    const std::vector<WidthPoint> even{{0, 1}};
    for (const auto& c : cases) {
        const Path corner = lines({{0, 0}, {100, 0}, {100, 100}});
        const Polylines built = stroke(corner, {.width = 10, .join = c.join, .cap = c.cap}, even);
        EXPECT_GT(testing::winding(built, c.inside), 0);
        EXPECT_EQ(testing::winding(built, c.outside), 0);
    }
    const Path triangle = lines({{0, 0}, {100, 0}, {0, 100}}, true);
    // The triangle starts at its right angle. The point near (-5, -5) is covered only if the join
    // is made there as well.
    EXPECT_GT(testing::winding(stroke(triangle, {.width = 10}, even), {-4.9, -4.9}), 0);
}

}  // namespace
}  // namespace stage
