// Tests operators on small shapes. Paths are written as text such as M0,0 L10,0 Z; several paths are
// separated by " | ".
#include "stage-shape/ops/path_op.h"

#include <gmock/gmock.h>

#include "base/text/number_text.h"
#include "curve/measure.h"
#include "curve/testing.h"
#include "stage-shape/ops/corners.h"

namespace stage {
namespace {

const double infinity = std::numeric_limits<double>::infinity(), nan = std::nan("");

// The first point starts the path and the later ones add lines, so an empty list gives an empty
// path, or one with only a close.
Path lines(std::initializer_list<Point> points, bool closed) {
    Path path;
    for (const Point& p : points) path.empty() ? path.move_to(p) : path.line_to(p);
    if (closed) path.close();
    return path;
}
// The open variant draws its fourth side as an explicit line back to the start, so both variants
// have the same outline but only one is closed.
Path square(double size, bool closed = true) {
    Path path = lines({{0, 0}, {size, 0}, {size, size}, {0, size}}, false);
    closed ? path.close() : path.line_to({0, 0});
    return path;
}

// Walks the verbs and takes as many points as each one needs, so the points must match the verbs
// exactly. The letters are indexed by the value of the verb and depend on the order of that enum.
std::string text(const Path& path) {
    std::string out;
    const Point* at = path.points.data();
    // Three decimals hide rounding noise. Adding 0.0 turns a negative zero, such as the one from
    // rounding -0.0001, into a plain 0, so no "-0" shows up in the texts.
    const auto number = [](double value) { return sentence_number(std::round(value * 1000) / 1000 + 0.0); };
    for (const Verb verb : path.verbs) {
        if (!out.empty()) out += ' ';
        out += "MLQCZ"[int(verb)];
        for (int i = 0; i < verb_points(verb); ++i, ++at)
            out += (i ? " " : "") + number(at->x) + "," + number(at->y);
    }
    return out;
}
std::string text(const Geometry& geometry) {
    std::string out;
    for (const GeometryItem& item : geometry)
        for (const Path& path : item.paths) out += (out.empty() ? "" : " | ") + text(path);
    return out;
}

// The fixed tolerance of 0.08 decides how finely curves and round joins are divided, so expected
// point counts depend on it.
Geometry one_item(std::vector<Path> paths) {
    return {{std::move(paths), {}, 0.08, 1}};
}

struct Case {
    const char* name;
    std::vector<Path> paths;
    PathOp op;
    std::string expected;  // the result or the error's text
};

// Compares either the resulting paths or the error's text with the same string. std::get throws if
// the error is of a kind other than Input, so that fails the test as well.
void check(std::span<const Case> cases) {
    for (const Case& c : cases) {
        Geometry geometry = one_item(c.paths);
        const auto done = apply_path_op(geometry, c.op);
        const std::string result =
            done ? text(geometry) : std::get<ShapeError::Input>(done.error().what).text;
        EXPECT_EQ(result, c.expected) << c.name;
    }
}

// Start and end are fractions of the length, and the offset is in degrees, with 360 for one full
// length. Half of the closed square is 20 of 40 units and ends at 10,10; an offset of 90 shifts
// that by 10 units. A start beyond the end runs over the path's start: a closed path stays in one
// piece there, while an open one falls into two.
TEST(PathOp, Trim) {
    using path_op::Trim;
    const Path closed = square(10), open = lines({{0, 0}, {10, 0}, {10, 10}}, false);
    const Path ten = lines({{0, 0}, {10, 0}}, false), thirty = lines({{0, 5}, {30, 5}}, false);
    // In the rounding case the end is 0.75 + 0.25, exactly one full length, and must not leave a
    // tiny extra piece after 0,0. One after the other, both lines count as 40 units, so half
    // covers the first line and 10 units of the second.
    const Case cases[] = {
        {"nothing to do", {closed}, Trim{false, 0, 1, 90}, text(closed)},
        {"nothing to do, backwards", {closed}, Trim{false, 1, 0, 0}, text(closed)},
        {"empty", {closed}, Trim{false, 0.3, 0.3, 0}, ""},
        {"half", {closed}, Trim{false, 0, 0.5, 0}, "M0,0 L10,0 L10,10"},
        {"over the start", {closed}, Trim{false, 0.75, 0.25, 0}, "M0,10 L0,0 L10,0"},
        {"over the start, open", {open}, Trim{false, 0.75, 0.25, 0}, "M10,5 L10,10 | M0,0 L5,0"},
        {"turned", {closed}, Trim{false, 0, 0.5, 90}, "M10,0 L10,10 L0,10"},
        {"turned back", {closed}, Trim{false, 0, 0.5, -270}, "M10,0 L10,10 L0,10"},
        {"ends at the start, but for rounding",
         {closed},
         Trim{false, 0.08, 0.75, 90},
         "M10,3.2 L10,10 L0,10 L0,0"},
        {"each", {ten, thirty}, Trim{false, 0, 0.5, 0}, "M0,0 L5,0 | M0,5 L15,5"},
        {"one after the other", {ten, thirty}, Trim{true, 0, 0.5, 0}, "M0,0 L10,0 | M0,5 L10,5"},
        {"start", {closed}, Trim{false, -0.1, 1, 0}, "트림 구간 또는 각도"},
        {"end", {closed}, Trim{false, 0, nan, 0}, "트림 구간 또는 각도"},
        {"offset", {closed}, Trim{false, 0, 1, infinity}, "트림 구간 또는 각도"},
    };
    check(cases);
}

// Trimming has to cut the cubic itself: the result is still a single cubic, not a row of lines,
// and has half the length of the original.
TEST(PathOp, TrimKeepsCurves) {
    Path curve;
    curve.move_to({0, 0});
    curve.cubic_to({0, 50}, {50, 100}, {100, 100});
    Geometry geometry = one_item({curve});
    ASSERT_TRUE(apply_path_op(geometry, path_op::Trim{false, 0.25, 0.75, 0}));
    const Path& half = geometry[0].paths.at(0);
    EXPECT_EQ(half.verbs, (std::vector{Verb::Move, Verb::Cubic}));
    EXPECT_NEAR(arc_length(half, 1e-6), arc_length(curve, 1e-6) / 2, 0.002);
}

// A guide moves its source coordinate to its target, and points between two guides are
// interpolated. Outside the guides the shift of the nearest one applies: with 90 going to 190, 100
// goes to 200. Edges get extra points where they cross a guide.
TEST(PathOp, Slice) {
    using path_op::Slice;
    const Path rect = lines({{0, 0}, {100, 0}, {100, 50}, {0, 50}}, true);
    const char* const bad = "분할 확대 안내선 순서 또는 값";
    // Crossing an x and a y guide at the same place adds one point, not two. Equal targets are
    // allowed and collapse the part between them, but sources have to rise strictly and targets
    // must not fall.
    const Case cases[] = {
        {"stretched",
         {rect},
         Slice{{{10, 10}, {90, 190}}, {}},
         "M0,0 L10,0 L190,0 L200,0 L200,50 L190,50 L10,50 L0,50 L0,0 Z"},
        {"crossings in one point",
         {lines({{0, 0}, {10, 10}}, false)},
         Slice{{{5, 6}}, {{5, 6}}},
         "M1,1 L6,6 L11,11"},
        {"open", {lines({{0, 0}, {10, 0}}, false)}, Slice{{{4, 4}, {6, 4}}, {}}, "M0,0 L4,0 L4,0 L8,0"},
        {"no guides", {rect}, Slice{}, "M0,0 L100,0 L100,50 L0,50 L0,0 Z"},
        {"same source", {rect}, Slice{{{10, 0}, {10, 1}}, {}}, bad},
        {"falling target", {rect}, Slice{{}, {{10, 2}, {11, 1}}}, bad},
        {"not a number", {rect}, Slice{{{10, nan}}, {}}, bad},
    };
    check(cases);
}

// Pucker moves the points towards their mean and the handles away from it. The triangle's mean is
// 2,2, so an amount of 1 puts its corners there and sends the handle of 0,0 to -2,-2. Negative
// amounts do the opposite.
TEST(PathOp, Deforming) {
    using namespace path_op;
    const Path line = lines({{0, 0}, {10, 0}}, false), edge = lines({{50, 0}, {60, 0}}, false);
    // Twist turns a point by less the farther out it is: at 50 of 100 half of the 90 degrees are
    // left, which takes 50,0 to 35.355,35.355, and at the full radius nothing is left. Zigzag
    // keeps alternating sides from one path to the next, so the second line starts at -2 where the
    // first ended at 2.
    const Case cases[] = {
        {"pucker to the middle",
         {lines({{0, 0}, {4, 0}, {2, 6}}, true)},
         Pucker{1},
         "M2,2 C-2,-2 6,-2 2,2 C6,-2 2,10 2,2 C2,10 -2,-2 2,2 Z"},
        {"bloat", {line}, Pucker{-1}, "M-5,0 C5,0 5,0 15,0"},
        {"no pucker", {line}, Pucker{0}, "M0,0 L10,0"},
        {"pucker without end", {line}, Pucker{infinity}, "퍼커 크기"},
        {"twist",
         {edge},
         Twist{90, 100, {0, 0}},
         "M35.355,35.355 L38.552,35.637 L41.822,35.72 L45.156,35.598 L48.541,35.267"},
        {"twist ends at its radius",
         {lines({{100, 0}, {110, 0}}, false)},
         Twist{30, 100, {0, 0}},
         "M100,0 L102.5,0 L105,0 L107.5,0 L110,0"},
        {"no radius", {edge}, Twist{90, 0, {0, 0}}, "트위스트 중심, 각도 또는 반경"},
        {"zigzag", {line, line}, Zigzag{false, 1, 2}, "M0,2 L5,-2 L10,2 | M0,-2 L5,2 L10,-2"},
        {"smooth", {line}, Zigzag{true, 1, 3}, "M0,3 C0.833,2 3.333,-3 5,-3 C6.667,-3 9.167,2 10,3"},
        {"ridges", {line}, Zigzag{false, 4096, 2}, "경로 분할 수 초과"},
        {"no ridges", {line}, Zigzag{false, 0, 2}, "지그재그 크기 또는 개수"},
        {"no detail", {line}, Wiggle{false, 0, 0, 1, 0}, "위글 크기, 분할 수 또는 위상"},
        {"no wiggle", {line}, Wiggle{false, 3, 0, 0, 0}, "M0,0 L10,0"},
        {"no transform", {line}, WiggleTransform{7, 0, 0.5, {}, {}}, "M0,0 L10,0"},
        {"bad transform", {line}, WiggleTransform{7, 0, 0.5, {0, nan}, {}}, "위글 변형 값"},
    };
    check(cases);
}

// The numbers were worked out separately, from the definition of the generator.
TEST(PathOp, WiggleIsRepeatable) {
    // Builds a new triangle for each call, so the results differ only by phase and seed.
    const auto wiggled = [](double phase, uint32_t seed) {
        Geometry geometry = one_item({lines({{0, 0}, {9, 0}, {0, 9}}, true)});
        EXPECT_TRUE(apply_path_op(geometry, path_op::Wiggle{true, 3, seed, 1, phase}));
        return geometry[0].paths[0];
    };
    const Path path = wiggled(0, 0);
    // One move, three sides divided into three parts, and the close.
    EXPECT_EQ(path.verbs.size(), 1 + 9 + 1);
    EXPECT_EQ(path.points, wiggled(0, 0).points);
    EXPECT_NE(path.points, wiggled(0, 1).points);
    // A tiny change of phase may move a point only slightly, or animated paths would jump.
    EXPECT_LT(distance(wiggled(1, 5).points[0], wiggled(1 + 1e-9, 5).points[0]), 1e-6);
    // For key 0: both states of the generator and their upper halves.
    const double x = 2 * double(1442695040888963407u >> 32) / 4294967295.0 - 1;
    // Phase 0 has no fraction, so nothing is blended in. With size 1 and a first point at 0,0, the
    // coordinate is the random number itself.
    EXPECT_DOUBLE_EQ(path.points[0].x, x);
}

TEST(PathOp, Repeat) {
    path_op::Repeat op;
    op.copies = 2.5;
    op.position = {10, 0};
    op.end_opacity = 0.5;
    const auto placed = [&](const path_op::Repeat& repeat) {
        Geometry geometry = one_item({lines({{1, 0}, {2, 0}}, false)});
        EXPECT_TRUE(apply_path_op(geometry, repeat));
        std::vector<std::pair<double, float>> out;
        for (const GeometryItem& item : geometry) out.emplace_back(item.transform.e, item.opacity);
        return out;
    };
    using Placed = std::vector<std::pair<double, float>>;
    EXPECT_EQ(placed(op), (Placed{{0, 1}, {10, 0.75}, {20, 0.25}}));
    // Geometry is drawn in order, so placing copies below reverses the list while each copy keeps
    // its position and opacity.
    op.above = false;
    EXPECT_EQ(placed(op), (Placed{{20, 0.25}, {10, 0.75}, {0, 1}}));
    op.copies = 0;
    EXPECT_EQ(placed(op), Placed{});

    Geometry geometry = one_item({lines({{1, 0}, {2, 0}}, false)});
    path_op::Repeat turned;
    turned.copies = 2;
    // An offset of 1 skips the unchanged position, so the two copies have the transform applied
    // once and twice.
    turned.offset = 1;
    turned.rotation = 90;
    turned.scale = {0.5, 0.5};
    turned.anchor = {1, 0};
    ASSERT_TRUE(apply_path_op(geometry, turned));
    // The point 2,0 lies 1 to the right of the anchor. One step halves that and turns it by 90
    // degrees, giving 1,0.5; the second step leaves 0.25 on the opposite side, giving 0.75,0.
    EXPECT_LT(distance(geometry[0].transform * Point{2, 0}, {1, 0.5}), 1e-12);
    EXPECT_LT(distance(geometry[1].transform * Point{2, 0}, {0.75, 0}), 1e-12);

    const Path line = lines({{0, 0}, {1, 0}}, false);
    path_op::Repeat many, endless;
    many.copies = 4097;
    endless.anchor.x = nan;
    path_op::Repeat large;
    // 4096 copies are accepted as a value, unlike 4097, so this case reaches the later limit on
    // the total: 100 paths would become 409600.
    large.copies = 4096;
    const Case errors[] = {{"copies", {line}, many, "리피터 값"},
                           {"anchor", {line}, endless, "리피터 값"},
                           {"size", std::vector(100, line), large, "복사한 경로 수 초과"}};
    check(errors);
}

// Positive distances move a line that runs to the right towards larger y. At the right-angled
// corner the inner side always meets in one point, while the outer side depends on the join.
TEST(PathOp, OffsetOfOpenPaths) {
    using path_op::Offset;
    const Path line = lines({{0, 0}, {10, 0}}, false), corner = lines({{0, 0}, {10, 0}, {10, 10}}, false);
    const char* const bad = "오프셋 경로 거리 또는 마이터 한도";
    // A miter limit of 0.9 times the cosine 0.707 is below 1, so that corner is cut off like a
    // bevel; a limit of 4 passes and gives 12,-2. A line that turns straight back has no miter
    // point at any limit. The largest distance itself is allowed, and so is a miter limit of 0.
    const Case cases[] = {
        {"left", {line}, Offset{Join::Miter, 2, 4}, "M0,2 L10,2"},
        {"right", {line}, Offset{Join::Miter, -2, 4}, "M0,-2 L10,-2"},
        {"inner corner", {corner}, Offset{Join::Bevel, 2, 4}, "M0,2 L8,2 L8,10"},
        {"miter", {corner}, Offset{Join::Miter, -2, 4}, "M0,-2 L12,-2 L12,10"},
        {"no miter", {corner}, Offset{Join::Miter, -2, 0.9}, "M0,-2 L10,-2 L12,0 L12,10"},
        {"bevel", {corner}, Offset{Join::Bevel, -2, 4}, "M0,-2 L10,-2 L12,0 L12,10"},
        {"turns back",
         {lines({{0, 0}, {10, 0}, {0, 0}}, false)},
         Offset{Join::Miter, 2, 4},
         "M0,2 L10,2 L10,-2 L0,-2"},
        {"point", {lines({{0, 0}, {0, 0}}, false)}, Offset{Join::Miter, 2, 4}, ""},
        {"not at all", {square(10)}, Offset{Join::Miter, 0, 4}, text(square(10))},
        {"limit first", {line}, Offset{Join::Miter, 0, -1}, bad},
        {"not a number", {line}, Offset{Join::Miter, nan, 4}, bad},
        {"too far", {line}, Offset{Join::Miter, 1'000'000.5, 4}, bad},
        {"far", {line}, Offset{Join::Miter, 1'000'000, 0}, "M0,1000000 L10,1000000"},
    };
    check(cases);

    Geometry geometry = one_item({corner});
    ASSERT_TRUE(apply_path_op(geometry, Offset{Join::Round, -2, 4}));
    // A quarter turn in steps of at most 0.08.
    EXPECT_EQ(geometry[0].paths[0].points.size(), 1 + 21 + 1);
    // Skips the moved start of the line. The other points up to the last one form the arc and must
    // lie on a circle around the corner.
    for (const Point& p : std::span(geometry[0].paths[0].points).subspan(1, 21))
        EXPECT_NEAR(distance(p, {10, 0}), 2, 1e-12);
}

// The open line stands between two overlapping squares in the input, to show that closed subpaths
// are collected into one area wherever they occur in the path.
TEST(PathOp, OffsetOfClosedPaths) {
    Path both = square(10);
    both.append(lines({{50, 0}, {60, 0}}, false));
    both.append(lines({{5, 0}, {15, 0}, {15, 10}, {5, 10}}, true));
    Geometry geometry = one_item({both});
    ASSERT_TRUE(apply_path_op(geometry, path_op::Offset{Join::Miter, 1, 4}));
    const auto subpaths = split_subpaths(geometry[0].paths.at(0));
    ASSERT_EQ(subpaths.size(), 2);  // the open one first, then the area that the two squares cover
    EXPECT_FALSE(subpaths[0].closed());
    // Together the squares span 0 to 15 by 0 to 10, and the distance of 1 is added on all four
    // sides.
    EXPECT_EQ(bounding_box(subpaths[1]), (Box{{-1, -1}, {16, 11}}));

    geometry = one_item({square(10)});
    ASSERT_TRUE(apply_path_op(geometry, path_op::OffsetCopies{Join::Miter, 3, 2, 4, 4}));
    std::vector<double> widths;
    for (const Path& path : geometry[0].paths) widths.push_back(bounding_box(path).width());
    // The distances are 2, 6 and 10, and each adds twice its value to the width of 10.
    EXPECT_EQ(widths, (std::vector<double>{14, 22, 30}));
    // With no copies the item stays but loses its paths, because the originals aren't kept.
    ASSERT_TRUE(apply_path_op(geometry, path_op::OffsetCopies{Join::Miter, 0, 2, 4, 4}));
    EXPECT_TRUE(geometry[0].paths.empty());
    // In the second case the first copy, at distance 2, is fine. The next one, at 10000002,
    // exceeds the largest distance, so checking only the first amount would miss it.
    const Case errors[] = {{"copies",
                            {square(10)},
                            path_op::OffsetCopies{Join::Miter, 4097, 2, 4, 4},
                            "오프셋 복사 수 또는 간격"},
                           {"distance",
                            {square(10)},
                            path_op::OffsetCopies{Join::Miter, 2, 2, 1e7, 4},
                            "오프셋 경로 거리 또는 마이터 한도"}};
    check(errors);
}

// Areas tell the modes apart without fixing the order of points. Squares a and b have an area of
// 100 each and overlap by 25, while c has 16 and lies in a, touching b only at a corner.
TEST(PathOp, Merge) {
    const Path a = square(10);
    Path b = square(10), c = square(4), turned = reverse_subpaths(square(4));
    b.transform(Affine::translate({5, 5}));
    c.transform(Affine::translate({1, 1}));
    turned.transform(Affine::translate({20, 0}));
    // Compound adds up the areas, 100 + 100 + 16, and a union counts overlaps once, 200 - 25.
    // Exclude leaves 150 of a and b, and c cuts 16 from that. The reversed square adds nothing in
    // the clockwise mode.
    const struct {
        MergeMode mode;
        std::vector<Path> paths;
        double area;
    } cases[] = {
        {MergeMode::Compound, {a, b, c}, 216},     {MergeMode::Clockwise, {a, b, turned}, 175},
        {MergeMode::Union, {a, b, c}, 175},        {MergeMode::Subtract, {a, b, c}, 100 - 25 - 16},
        {MergeMode::Intersect, {a, b}, 25},        {MergeMode::Intersect, {a}, 100},
        {MergeMode::Exclude, {a, b, c}, 150 - 16},
    };
    for (const auto& merge : cases) {
        Geometry geometry = one_item(merge.paths);
        ASSERT_TRUE(apply_path_op(geometry, path_op::Merge{merge.mode, FillRule::NonZero}));
        ASSERT_EQ(geometry[0].paths.size(), 1);
        EXPECT_NEAR(signed_area(geometry[0].paths[0]), merge.area, 1e-6) << int(merge.mode);
    }
}

// A radius of 10 replaces the corner by a cubic that begins and ends 10 away from it. Operators
// that give all corners the same radius must produce the same text.
TEST(PathOp, RoundedCorners) {
    using namespace path_op;
    const std::string rounded =
        "M10,0 L90,0 C95.519,0 100,4.481 100,10 L100,90 C100,95.519 95.519,100 90,100 L10,100 "
        "C4.481,100 0,95.519 0,90 L0,10 C0,4.481 4.481,0 10,0 Z";
    // Vertices count from 0, so a square has no vertex 4 and that entry changes nothing. Over two
    // squares the count runs on: vertex 6 is the third one of the second square. The alternating
    // radius of 20 is cut to 5, half a side, as the corners have to fit.
    const Case cases[] = {
        {"closed", {square(100)}, Round{10}, rounded},
        {"both radii", {square(100)}, RoundAlternating{10, 10}, rounded},
        {"vertices", {square(100)}, RoundCorners{false, 10, 0, {{4, 99}}}, rounded},
        {"alternating",
         {square(10)},
         RoundAlternating{0, 20},
         "M0,0 L5,0 C7.76,0 10,2.24 10,5 L10,10 L5,10 C2.24,10 0,7.76 0,5 L0,0 Z"},
        {"ends stay",
         {lines({{0, 0}, {10, 0}, {10, 10}}, false)},
         Round{2},
         "M0,0 L8,0 C9.104,0 10,0.896 10,2 L10,10"},
        {"one vertex",
         {square(10)},
         RoundCorners{false, 0, 0, {{2, 2}}},
         "M0,0 L10,0 L10,8 C10,9.104 9.104,10 8,10 L0,10 L0,0 Z"},
        {"vertices count on",
         {square(8), square(10)},
         RoundCorners{false, 0, 0, {{6, 2}}},
         "M0,0 L8,0 L8,8 L0,8 L0,0 Z | M0,0 L10,0 L10,8 C10,9.104 9.104,10 8,10 L0,10 L0,0 Z"},
        {"no radius", {square(10)}, Round{0}, text(square(10))},
        {"negative", {square(10)}, Round{-1}, "둥근 모서리 반지름"},
        {"vertex", {square(10)}, RoundCorners{true, 0, 0, {{2, -2}}}, "꼭짓점 반지름 또는 스무딩"},
        {"smoothing", {square(10)}, RoundCorners{true, 0, 1.5, {}}, "꼭짓점 반지름 또는 스무딩"},
        {"smoothing of a cut",
         {square(10)},
         RoundCorners{false, 0, 0.5, {}},
         "스무딩은 figma 방식에서만 쓴다"},
    };
    check(cases);
}

// If a curve at the corner has a handle there, the corner stays; without a handle, the curve's end moves
// along.
TEST(PathOp, RoundedCornersBesideCurves) {
    // The curve leaves 10,0 with a handle at 12,3, so that corner stays sharp. Its second handle
    // lies on its end at 10,10, so both move to 10,8 and the corner there is rounded.
    Path path;
    path.move_to({0, 0});
    path.line_to({10, 0});
    path.cubic_to({12, 3}, {10, 10}, {10, 10});
    path.line_to({0, 10});
    path.close();
    Geometry geometry = one_item({path});
    ASSERT_TRUE(apply_path_op(geometry, path_op::Round{2}));
    EXPECT_EQ(text(geometry),
              "M2,0 L10,0 C12,3 10,8 10,8 C10,9.104 9.104,10 8,10 L2,10 C0.896,10 0,9.104 0,8 "
              "L0,2 C0,0.896 0.896,0 2,0 Z");
}

// A smoothed corner is a single smooth line: it touches both edges, and its direction never jumps.
TEST(PathOp, SmoothedCornersAreSmooth) {
    const Path triangle = lines({{0, 0}, {100, 0}, {20, 80}}, true);
    for (const double smoothing : {0.0, 0.3, 0.6, 1.0}) {
        SCOPED_TRACE(smoothing);
        Geometry geometry = one_item({triangle});
        // Vertex 1 has its own radius of 3, so corners of different sizes are covered in one
        // shape.
        ASSERT_TRUE(apply_path_op(geometry, path_op::RoundCorners{true, 8, smoothing, {{1, 3}}}));
        std::vector<PathSegment> all;
        for (const PathSegment& segment : segments(geometry[0].paths[0])) all.push_back(segment);
        // A corner is one curve without smoothing, two with full smoothing and three in between.
        // Added to these are the three straight sides.
        const size_t curves = smoothing == 0 ? 1 : smoothing == 1 ? 2 : 3;
        EXPECT_EQ(all.size(), 3 + 3 * curves);
        for (size_t i = 0; i < all.size(); ++i) {
            // Wraps around, so the joint between the last and the first segment is tested too.
            const PathSegment& next = all[(i + 1) % all.size()];
            EXPECT_LT(distance(all[i].end(), next.start()), 1e-9);
            EXPECT_GT(dot(segment_tangent(all[i], 1), segment_tangent(next, 0)), 1 - 1e-9) << i;
        }
    }
    // The radius is too large for the shape, so the corners share its sides.
    Geometry geometry = one_item({square(10)});
    ASSERT_TRUE(apply_path_op(geometry, path_op::RoundCorners{true, 100, 0.6, {}}));
    // The corners can use at most half a side, so the radius of 100 ends up as 5 and the square
    // becomes a circle with an area of 25 pi, leaving no room for smoothing.
    EXPECT_NEAR(signed_area(geometry[0].paths[0]), 25 * 3.14159265, 0.1);
    EXPECT_EQ(bounding_box(geometry[0].paths[0]), (Box{{0, 0}, {10, 10}}));
}

}  // namespace
}  // namespace stage
