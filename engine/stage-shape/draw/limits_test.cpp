// Every limit has its own message, and is checked before anything large is allocated.
#include <gmock/gmock.h>

#include <functional>

#include "stage-shape/draw/paint.h"

namespace stage {
namespace {

const double nan = std::nan(""), infinity = std::numeric_limits<double>::infinity();

PathSource rect(double size = 100) {
    return {source::Rect{{0, 0}, size, size}};
}
// A length of 0 puts both points in the same place, which gives a line without any length.
PathSource open_line(double length = 100) {
    return {PathValue{false, {{{0, 0}, {}, {}}, {{length, 0}, {}, {}}}}};
}
// Steps 1 to the right per point while y switches between 0 and height, so neighbouring points
// never coincide and the number of points controls the size of the path.
PathSource zigzag(size_t points, double height = 1) {
    PathValue path;
    path.points.resize(points);
    for (size_t i = 0; i < points; ++i) path.points[i].pos = {double(i), i % 2 ? height : 0};
    return {std::move(path)};
}
// Curves so large that each one becomes thousands of lines.
PathSource huge_curves(size_t points) {
    PathSource source = zigzag(points, 1e7);
    for (PathPoint& point : std::get<PathValue>(source.geometry).points) point.handle_out = {1e7, 0};
    return source;
}

ShapeTree tree(ShapeTreeItem item) {
    ShapeTree tree;
    tree.items.push_back(std::move(item));
    return tree;
}
ShapeTree shape(std::vector<PathSource> sources, std::vector<PathOp> ops = {}) {
    return tree(ShapeSpec{std::move(sources), std::move(ops), {PaintSpec{}}});
}
// Sets up one paint and repeats it, so that cases can reach the totals that add up over several
// paints.
ShapeTree painted(const std::function<void(PaintSpec&)>& set, PathSource source = rect(), size_t times = 1) {
    PaintSpec paint;
    set(paint);
    return tree(ShapeSpec{{std::move(source)}, {}, std::vector<PaintSpec>(times, paint)});
}
// Creates the stroke before calling set, so a case changes only the values it is about.
ShapeTree stroked(const std::function<void(StrokeSpec&)>& set, PathSource source = rect(), size_t times = 1) {
    return painted([&](PaintSpec& paint) { set(paint.stroke.emplace()); }, std::move(source), times);
}
// The count includes the innermost tree: 3 gives two groups around an empty one. It must be at
// least 1, because it is lowered before it is tested.
ShapeTree groups(int count) {
    ShapeTree inner;
    while (--count) inner = tree(std::move(inner));
    return inner;
}
ShapeTree faded(float opacity) {
    ShapeTree tree;
    tree.opacity = opacity;
    return tree;
}
ShapeTree scaled(double factor, ShapeTree tree) {
    tree.transform = Affine::scale(factor, factor);
    return tree;
}

// A 2 by 2 picture on one triangle, with corners at (0, 0), (5, 0) and position. The corner
// argument is the last vertex index, so 3 points past the three vertices.
MeshSpec mesh(Point position = {0, 0}, Point uv = {1, 1}, uint32_t corner = 2) {
    const ShapePicture picture{std::make_shared<const std::vector<uint8_t>>(16), 2, 2};
    return {picture, {{{0, 0}, {0, 0}}, {{0, 1}, {5, 0}}, {uv, position}}, {{0, 1, corner}}};
}
MeshSpec bad_picture() {
    MeshSpec spec = mesh();
    // The inner vector only supplies its size: 16 - 1 = 15 zero bytes, one too few for 2 by 2
    // pixels of 4 bytes.
    spec.picture.pixels =
        std::make_shared<const std::vector<uint8_t>>(std::vector<uint8_t>(16, 1).size() - 1);
    return spec;
}

// Starts with a new output for each tree, so totals from one case don't reach the next. std::get
// throws if the error is of another kind than Input, which fails the test.
std::string error_of(const ShapeTree& tree) {
    ShapeDrawOutput output;
    const auto drawn = build_shape_geometry(output, tree);
    return drawn ? "" : std::get<ShapeError::Input>(drawn.error().what).text;
}

path_op::Repeat repeated(double copies, double scale, double offset = 0) {
    path_op::Repeat repeat;
    repeat.copies = copies;
    repeat.scale = {scale, scale};
    repeat.offset = offset;
    return repeat;
}

struct Case {
    ShapeTree tree;
    const char* error;
};

// Prints the index because the cases have no names, and goes on after a mismatch so that one run
// shows them all.
void check(std::span<const Case> cases) {
    for (size_t i = 0; i < cases.size(); ++i)
        EXPECT_EQ(error_of(cases[i].tree), cases[i].error) << "case " << i;
}

// Cases sit close to both sides of a limit where they can. 64 groups end at depth 63, while 65
// reach depth 64 and are refused. A zigzag of 999,998 points, at one verb per point, counts as 1 +
// 999,998 + 1 = 1,000,000, and one more point is too many. The repeats at 65536 and 65537 have
// scale 1, so there only the transform affects the tolerance.
TEST(ShapeLimits, TreeAndOperators) {
    const Case cases[] = {
        {groups(64), ""},
        {groups(65), "그룹 깊이 또는 행렬"},
        {scaled(infinity, shape({rect()})), "그룹 깊이 또는 행렬"},
        {faded(float(nan)), "불투명도"},
        {scaled(65536, shape({rect()}, {repeated(2, 1)})), ""},
        {scaled(65537, shape({rect()}, {repeated(2, 1)})), "경로 근사 확대율 한도 초과"},
        {shape({rect()}, {repeated(18, 2)}), "복사 확대율 한도 초과"},
        {shape({zigzag(999'998)}), ""},
        {shape({zigzag(999'999)}), "경로 수 초과"},
        {shape({zigzag(300)}, {repeated(4096, 1)}), "복사한 경로 수 초과"},
        {shape({huge_curves(5000)}, {path_op::Offset{Join::Round, 5, 4}}), "경로를 펼친 점 수 초과"},
    };
    check(cases);
}

// The picture is 2 wide, so a source coordinate of 2 still lies on its edge and 2.1 does not. The
// next case keeps 2 and changes only the vertex index, which shows that the coordinate is
// accepted.
TEST(ShapeLimits, Meshes) {
    const Case cases[] = {
        {tree(mesh({4, 4})), ""},
        {tree(bad_picture()), "메시 원본의 크기 또는 미리 곱한 알파"},
        {tree(mesh({1e8 + 1, 0})), "메시 정점 또는 원본 좌표"},
        {tree(mesh({0, 9}, {2.1, 0})), "메시 정점 또는 원본 좌표"},
        {tree(mesh({0, 9}, {2, 0}, 3)), "삼각형 정점 번호"},
        {tree(mesh({0, 65536})), "메시 출력 크기 초과"},
        {tree(mesh({5000, 5000})), "메시 출력 크기 초과"},
    };
    check(cases);

    // The triangle covers only 5 * 4000 / 2 = 10,000 pixels, but the box around it has 16,000,000,
    // and nine such boxes make 144,000,000.
    MeshSpec many = mesh({4000, 4000});
    many.triangles.resize(9, many.triangles[0]);
    EXPECT_EQ(error_of(tree(many)), "삼각형 픽셀 수 초과");
    // Each one is small enough, but both together are not.
    ShapeDrawOutput nearly_full;
    // Leaves room for 20 pixels, which is the 5 by 4 box around the corners (0, 0), (5, 0) and (4,
    // 4). Both calls must use this same output, since it holds the total.
    nearly_full.mesh_pixel_total = 134'217'728 - 20;
    EXPECT_TRUE(build_shape_geometry(nearly_full, tree(mesh({4, 4}))));
    EXPECT_FALSE(build_shape_geometry(nearly_full, tree(mesh({4, 4}))));
}

// The first case shows that a single point is a valid stroke. The others each spoil one thing: no
// points, a NaN coordinate, a width of 0, and a clone source that is not finite.
TEST(ShapeLimits, PaintStrokes) {
    const freehand::Clone nowhere{mesh().picture, {nan, 0}};
    const Case cases[] = {
        {tree(FreehandSpec{{{0, 0}}, freehand::Erase{}}), ""},
        {tree(FreehandSpec{{}, freehand::Erase{}}), "자유 획의 점 또는 굵기"},
        {tree(FreehandSpec{{{0, nan}}, freehand::Erase{}}), "자유 획의 점 또는 굵기"},
        {tree(FreehandSpec{{{0, 0}}, freehand::Erase{}, 1, 0}), "자유 획의 점 또는 굵기"},
        {tree(FreehandSpec{{{0, 0}}, nowhere}), "복제 원본 좌표"},
    };
    check(cases);
}

// A sigma of 1e39 is finite as a double but too large for a float, so it passes the first feather
// test and fails the later one. Two paints of 500,000 verbs count as 2 * 500,001 = 1,000,002,
// although one alone would fit.
TEST(ShapeLimits, Paints) {
    const Case cases[] = {
        {painted([](PaintSpec& paint) { paint.brush_transform.a = nan; }), "도형 또는 붓 변형"},
        {painted([](PaintSpec& paint) { paint.opacity = float(infinity); }), "불투명도"},
        {painted([](PaintSpec& paint) {
             paint.feather = Feather{-1, {}};
         }),
         "페더 크기 또는 이동량"},
        {painted([](PaintSpec& paint) {
             paint.feather = Feather{1e39, {}};
         }),
         "페더 배율"},
        {painted([](PaintSpec&) {}, zigzag(499'998), 2), ""},
        {painted([](PaintSpec&) {}, zigzag(500'000), 2), "출력 경로 원소 수 초과"},
    };
    check(cases);
}

// One dashed line of 200,000 stays below the limit for a single path, as the case with 262,143
// shows, so only the sum over three paints fails. The taper on a line of length 0 must pass,
// because width_points returns early for it.
TEST(ShapeLimits, Strokes) {
    const auto dashed = [](double dash) {
        return [dash](StrokeSpec& stroke) { stroke.style.dashes = {dash, dash}; };
    };
    const auto wide = [](double width) {
        return [width](StrokeSpec& stroke) { stroke.style.width = width; };
    };
    const auto widths = [](std::vector<WidthPoint> points) {
        return [points](StrokeSpec& stroke) { stroke.widths = points; };
    };
    const auto inside = [](StrokeSpec& stroke) { stroke.align = StrokeAlign::Inside; };
    const Case cases[] = {
        {stroked(wide(0)), ""},
        {stroked(wide(1e7)), ""},
        {stroked(wide(10'000'000.5)), "선 굵기, 이음 또는 점선"},
        {stroked(dashed(0)), "점선 조각 수 또는 주기"},
        {stroked(dashed(1), open_line(262'143)), ""},
        {stroked(dashed(1), open_line(262'146)), "점선 조각 수 또는 주기"},
        {stroked(dashed(1), open_line(200'000), 3), "전체 점선 조각 수 초과"},
        {stroked(inside, open_line()), "열린 선의 안팎 정렬"},
        {stroked(widths({{0.5, 1}, {0.5, 1}})), "테이퍼 위치 또는 굵기"},
        {stroked(widths({{0.5, 1e8}})), "테이퍼 위치 또는 굵기"},
        {stroked([](StrokeSpec& stroke) {
             stroke.profile = TaperProfile{{0.5, 1e8, 0}, {}};
         }),
         "테이퍼 굵기 초과"},
        {stroked([](StrokeSpec& stroke) { stroke.profile.emplace(); }, open_line(0)), ""},
        {stroked([](StrokeSpec& stroke) {
             stroke.profile.emplace();
             stroke.widths = {{0, 1}};
         }),
         "굵기 조절점과 테이퍼 중복"},
        {stroked(widths({{0, 1}}), zigzag(999'998)), "테이퍼 경로 크기 초과"},
    };
    check(cases);

    // A wide line's round corners with a tiny tolerance, in a case that needs the outline itself.
    const auto round = [](PaintSpec& paint) {
        paint.stroke = StrokeSpec{{.width = 1e6, .join = Join::Round}};
        // Limiting the feather to one side makes needs_outline true. Without it, plain_stroke
        // would return the path and its style before reaching the outline size check.
        paint.feather = Feather{1, {}, true, Feather::Inside};
    };
    EXPECT_EQ(error_of(scaled(1000, painted(round, zigzag(100'000, 1e6)))), "선 윤곽 크기 초과");
}

TEST(ShapeLimits, StrokeExtras) {
    // The end cap counts as an extra, so these strokes leave plain_stroke aside and go to
    // build_stroke_outline. The changes in more come last and can add to it.
    const auto extra = [](const std::function<void(StrokeSpec&)>& more, PathSource source, size_t times = 1) {
        return stroked(
            [&](StrokeSpec& stroke) {
                stroke.extras.end_cap = StrokeCap::CircleFilled;
                more(stroke);
            },
            std::move(source), times);
    };
    const auto dashed = [](std::vector<double> dashes) {
        return [dashes](StrokeSpec& stroke) {
            stroke.extras.start_cap = StrokeCap::Butt;
            stroke.style.dashes = dashes;
        };
    };
    const auto sides = [](double top) {
        return [top](StrokeSpec& stroke) { stroke.extras.sides = SideWidths{top, 1, 1, 1}; };
    };
    // The last case has few dashes but long ones: the zigzag is about 1,414,000 long, so a period
    // of 1000.001 gives some 1,414 dashes, each running over about 707 points. It therefore fails
    // on the size of the path and not on the number of pieces.
    const Case cases[] = {
        {extra([](StrokeSpec& stroke) { stroke.profile.emplace(); }, open_line()),
         "피그마 선 옵션은 테이퍼와 함께 쓸 수 없다"},
        {extra(
             [](StrokeSpec& stroke) {
                 stroke.widths = {{0, 1}};
             },
             open_line()),
         "피그마 선 옵션은 굵기 조절점과 함께 쓸 수 없다"},
        {extra(sides(1e7), rect()), ""},
        {extra(sides(1e7 + 1), rect()), "면별 굵기"},
        {extra(sides(1), open_line()), "면별 굵기는 연산 없는 사각형 원천 하나에만 쓴다"},
        {extra([](StrokeSpec& stroke) { stroke.align = StrokeAlign::Inside; }, open_line()),
         "열린 선의 안팎 정렬"},
        {stroked(dashed({1}), open_line(200'000), 3), "전체 점선 조각 수 초과"},
        {stroked(dashed({1000, 0.001}), zigzag(999'998)), "점선 조각 경로 크기 초과"},
    };
    check(cases);
}

}  // namespace
}  // namespace stage
