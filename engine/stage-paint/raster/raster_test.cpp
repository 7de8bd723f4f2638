/*
 * Draws small lists and compares the pixels with values worked out separately: polygon areas cut
 * to each pixel, the error function for blurs, or another drawing of the same shapes. Many tests
 * go through a `draw` helper that returns an image. Those that look at raw bytes, errors or kept
 * state call VectorRenderer on a buffer of their own. Thread count and instruction level are set
 * by free functions and outlive a test, so the test that changes them sets them again at its end.
 */
#include "stage-paint/raster/raster.h"

#include <gmock/gmock.h>

#include <numbers>

#include "base/parallel.h"
#include "base/simd.h"
#include "stage-paint/raster/testing.h"

namespace stage {
namespace {

using testing::Each;

using namespace testing_pictures;

// One point per degree, so the polygon lies slightly inside the circle. Its area is about 0.005%
// too small, and at radius 300 its edges are at most 0.012 pixels off, far below the tolerances
// used here.
std::vector<Point> circle_points(Point c, double r) {
    std::vector<Point> points;
    for (int i = 0; i < 360; ++i) {
        const double angle = i * std::numbers::pi / 180;
        points.push_back(c + Point{std::cos(angle), std::sin(angle)} * r);
    }
    return points;
}

// Cuts the polygon along a line through `at` and returns one side.
std::vector<Point> cut(const std::vector<Point>& polygon, double Point::*axis, double at, double side) {
    std::vector<Point> kept;
    for (size_t i = 0; i < polygon.size(); ++i) {
        const Point a = polygon[i], b = polygon[(i + 1) % polygon.size()];
        // Signed distances from the line, positive on the side that is kept: `side` 1 keeps
        // greater coordinates, -1 keeps smaller ones.
        const double da = (a.*axis - at) * side, db = (b.*axis - at) * side;
        if (da >= 0) kept.push_back(a);
        // Adds a corner only where the edge truly crosses; an end exactly on the line was already
        // kept above and must not appear twice. With da = 3 and db = -1, the corner lies 3/4 of
        // the way from a to b.
        if ((da > 0 && db < 0) || (da < 0 && db > 0)) kept.push_back(lerp(a, b, da / (da - db)));
    }
    return kept;
}
// How much of a pixel a polygon covers that doesn't cross itself.
double covered(const std::vector<Point>& polygon, int x, int y) {
    // Four cuts leave the part inside the pixel's square. If nothing is left, the loop below adds
    // nothing and the result is 0.
    auto part = cut(cut(polygon, &Point::x, x, 1), &Point::x, x + 1, -1);
    part = cut(cut(part, &Point::y, y, 1), &Point::y, y + 1, -1);
    double area = 0;
    // The shoelace formula. Its sign depends on the polygon's direction, hence the absolute value
    // at the end.
    for (size_t i = 0; i < part.size(); ++i) area += cross(part[i], part[(i + 1) % part.size()]) / 2;
    return std::abs(area);
}

// --- Coverage

TEST(Raster, CoversPixelsByTheirExactArea) {
    // The second shape covers 0.5 × 0.3 = 0.15 of pixel (10, 10), so an alpha near 38 is wanted
    // there. In the last one, the upright edge at x = -30.5 is never visible, yet the visible
    // pixels must still count as inside.
    const struct {
        const char* what;
        std::vector<Point> points;
    } cases[] = {
        {"steep and flat edges", {{3.3, 2.1}, {36.7, 9.4}, {30.2, 38.9}, {5.5, 30.3}}},
        {"smaller than a pixel", {{10.2, 10.3}, {10.7, 10.3}, {10.7, 10.6}, {10.2, 10.6}}},
        {"a sliver over many pixels", {{1.5, 3.2}, {38.5, 22.1}, {38.5, 22.3}}},
        {"an upright sliver", {{20.05, 1.5}, {20.15, 1.5}, {20.6, 38.5}}},
        {"beyond all borders", {{-50, 20}, {20, -60}, {90, 15}, {25, 100}}},
        {"beyond the left border", {{-30.5, 5.25}, {12.25, 20}, {-30.5, 34.75}}},
    };
    for (const auto& test : cases) {
        const Image image = draw({FillItem{polygon(test.points), {}, black}}, 40, 40);
        for (int y = 0; y < 40; ++y)
            for (int x = 0; x < 40; ++x)
                ASSERT_NEAR(image.alpha(x, y), 255 * covered(test.points, x, y), 2)
                    << test.what << " at " << x << "," << y;
    }
}

TEST(Raster, CurvesKeepTheirShapeAndArea) {
    // Radius 40 just fits into the target, while 300 covers all of it, so there every pixel must
    // be full.
    for (const double radius : {1.5, 6.0, 40.0, 300.0}) {
        const Point centre{45.3, 45.6};
        const Image image = draw({FillItem{circle(centre, radius), {}, black}}, 90, 90);
        const std::vector<Point> exact = circle_points(centre, radius);
        double sum = 0, wanted = 0;
        for (int y = 0; y < 90; ++y)
            for (int x = 0; x < 90; ++x) {
                const double coverage = covered(exact, x, y);
                // A single pixel may be off by 20, but the sum below only by 0.4%, so errors must
                // cancel out instead of making the circle larger or smaller. For radius 1.5 that
                // is 0.028 of a pixel in total.
                ASSERT_NEAR(image.alpha(x, y), 255 * coverage, 20) << x << "," << y;
                sum += image.alpha(x, y) / 255.0;
                wanted += coverage;
            }
        EXPECT_NEAR(sum, wanted, wanted * 0.004) << radius;
    }
}

TEST(Raster, SharedEdgesLeaveNoSeam) {
    // Both polygons turn the same way, so the slanted edge from (30.3, 2) to (13.7, 30) is passed
    // once in each direction. They share one path because two separate items would blend: half
    // over half gives 0.75, not 1.
    Path path = polygon({{2, 2}, {30.3, 2}, {13.7, 30}, {2, 30}});
    path.append(polygon({{30.3, 2}, {38, 2}, {38, 30}, {13.7, 30}}));
    for (const FillRule rule : {FillRule::NonZero, FillRule::EvenOdd}) {
        const Image image = draw({FillItem{path, {}, black, rule}}, 40, 32);
        for (int y = 2; y < 30; ++y)
            for (int x = 2; x < 38; ++x) ASSERT_EQ(image.alpha(x, y), 255) << x << "," << y;
    }
}

TEST(Raster, FillRulesCountTurns) {
    Path twice = rectangle(0, 0, 12, 12);
    // Both squares come from the same helper and turn the same way, so the inner one is surrounded
    // twice: inside for NonZero, outside for EvenOdd.
    twice.append(rectangle(4, 4, 4, 4));
    EXPECT_EQ(draw({FillItem{twice, {}, black, FillRule::NonZero}}, 12, 12).alpha(6, 6), 255);
    EXPECT_EQ(draw({FillItem{twice, {}, black, FillRule::EvenOdd}}, 12, 12).alpha(6, 6), 0);
    EXPECT_EQ(draw({FillItem{twice, {}, black, FillRule::EvenOdd}}, 12, 12).alpha(2, 6), 255);

    // So many loops that their sum needs more than 32 bits.
    Path turns;
    for (int i = 0; i < 32768; ++i) turns.append(rectangle(2, 2, 8, 8));
    // The number of loops is even, so a full pixel is only right under the nonzero rule, which is
    // expected as the default.
    const Image image = draw({FillItem{turns, {}, black}}, 12, 12);
    EXPECT_EQ(image.alpha(6, 6), 255);
    // Right of all loops, which end at x = 10, the sum must be back at exactly zero.
    EXPECT_EQ(image.alpha(11, 6), 0);
}

TEST(Raster, HugePathsCostNoMoreThanWhatIsSeen) {
    // A circle the size of a planet, whose border looks straight in the target.
    const Image image = draw({FillItem{circle({-4e7 + 20.5, 10}, 4e7), {}, black}}, 40, 20);
    EXPECT_EQ(image.alpha(10, 10), 255);
    // The circle's right border is at -4e7 + 20.5 + 4e7 = 20.5, the middle of this pixel, so half
    // of 255 is wanted.
    EXPECT_NEAR(image.alpha(20, 10), 128, 24);
    EXPECT_EQ(image.alpha(30, 10), 0);
}

// --- Strokes

TEST(Raster, HugeStrokesCostNoMoreThanWhatIsSeen) {
    // The points of so many circles wouldn't fit into memory. Each circle crosses the target vertically.
    for (const auto& [count, dashes] : {std::pair(500, std::vector<double>{}), {10, {1e9, 1e3}}}) {
        Path circles;
        // Centre and radius change together, so all circles pass through x = 20.5. A stroke of
        // width 3 then covers 19 to 22, which the three pixels below check from both sides.
        for (int i = 0; i < count; ++i) circles.append(circle({20.5 - 1e12 - i * 1e5, 10}, 1e12 + i * 1e5));
        const StrokeStyle style{.dashes = dashes, .width = 3};
        const Image image = draw({StrokeItem{circles, style, {}, black}}, 40, 20);
        EXPECT_EQ(image.alpha(17, 10), 0);
        EXPECT_EQ(image.alpha(20, 10), 255);
        EXPECT_EQ(image.alpha(24, 10), 0);
    }
}

TEST(Raster, ThinLinesKeepTheirWeight) {
    for (const double width : {0.05, 0.3, 1.0}) {
        Path line;
        line.move_to({5.2, 5.7});
        line.line_to({34.6, 21.3});
        const Image image = draw({StrokeItem{line, {.dashes = {}, .width = width}, {}, black}}, 40, 30);
        double sum = 0;
        for (int y = 0; y < 30; ++y)
            for (int x = 0; x < 40; ++x) sum += image.alpha(x, y) / 255.0;
        // Ink is width times length, about 33.3 here. For width 0.05 a pixel gets at most about 14
        // of 255, so rounding matters; the constant 0.1 in the tolerance allows for it where a
        // tenth of the sum is only 0.17.
        const double wanted = width * distance({5.2, 5.7}, {34.6, 21.3});
        EXPECT_NEAR(sum, wanted, wanted * 0.1 + 0.1) << width;
    }
}

TEST(Raster, DashesRunOverCorners) {
    Path corner;
    corner.move_to({5, 5});
    corner.line_to({25, 5});
    corner.line_to({25, 35});
    const StrokeStyle style{.dashes = {12, 6}, .width = 4};
    const Image image = draw({StrokeItem{corner, style, {}, black}}, 40, 40);
    // The dashes go from 0 to 12, 18 to 30 (the corner is at 20) and 36 to 48.
    const struct {
        // Pixel centres as distances along the path: x = 16 is at 11.5, within the first dash, and
        // x = 20 at 15.5, in the gap. Below the corner, y = 13 is at 28.5, y = 17 at 32.5, y = 22
        // at 37.5 and y = 34 at 49.5. Pixel (26, 3) is the outermost part of the corner, which is
        // full only with a pointed join.
        int x, y, alpha;
    } cases[] = {{6, 5, 255},   {16, 5, 255}, {20, 5, 0},    {24, 5, 255}, {26, 3, 255},
                 {25, 13, 255}, {25, 17, 0},  {25, 22, 255}, {25, 34, 0}};
    for (const auto& test : cases)
        EXPECT_EQ(image.alpha(test.x, test.y), test.alpha) << test.x << "," << test.y;
}

// --- Groups

// Two glyphs, half overlapping.
Result<RunShapes, PaintError> two_squares(const GlyphRun&, size_t) {
    // Static, because the returned glyphs hold plain pointers and no owner is given. Scaled by 8
    // and moved to their pens, the squares cover x from 2 to 10 and from 6 to 14, both with y from
    // 2 to 10.
    static const GlyphShape square{rectangle(0, -1, 1, 1), {}};
    return RunShapes{.glyphs = {{&square, {2, 10}}, {&square, {6, 10}}}, .place = Affine::scale(8, 8)};
}

TEST(Raster, OverlappingGlyphsFadeAsOne) {
    GlyphRun run;
    run.color = black;
    run.opacity = 0.5f;
    const Image image = draw({run}, 20, 12, two_squares);
    // Pixel 7 lies in both squares. If each glyph faded on its own, it would get 0.75 × 255 = 191
    // instead of 128.
    for (const int x : {3, 7, 12}) EXPECT_NEAR(image.alpha(x, 5), 128, 1) << x;
    EXPECT_EQ(image.alpha(15, 5), 0);
}

TEST(Raster, ColorGlyphsAreDrawnInTheirPlace) {
    const auto shaper = [](const GlyphRun&, size_t) -> Result<RunShapes, PaintError> {
        const auto shape = std::make_shared<GlyphShape>();
        shape->colors = {FillItem{rectangle(0, 0, 2, 2), {}, red},
                         FillItem{rectangle(0, 0, 2, 2), Affine::translate({2, 0}), blue}};
        // The glyph holds only a plain pointer, so `owner` must keep the shape alive after this
        // function returns.
        return RunShapes{.glyphs = {{shape.get(), {3, 1}}}, .place = Affine::scale(2, 2), .owner = shape};
    };
    GlyphRun run;
    run.transform = Affine::translate({2, 2});
    const Image image = draw({run}, 20, 12, shaper);
    // The pen (3, 1) moved by (2, 2) puts the glyph's origin at (5, 3). Scaled by 2, red covers x
    // from 5 to 9 and blue 9 to 13, so these are the first red pixel, the last blue one and the
    // one left of the glyph.
    EXPECT_EQ(image.at(5, 3), (Pixel{255, 0, 0, 255}));
    EXPECT_EQ(image.at(12, 6), (Pixel{0, 0, 255, 255}));
    EXPECT_EQ(image.alpha(4, 3), 0);
}

TEST(Raster, OpacityIsClamped) {
    for (const auto& [opacity, alpha] : {std::pair(-3.0f, 0), {7.0f, 255}, {0.5f, 128}})
        EXPECT_NEAR(
            draw({PushOpacity{opacity}, FillItem{rectangle(0, 0, 8, 8), {}, black}, Pop{}}, 8, 8).alpha(4, 4),
            alpha, 1);
}

TEST(Raster, ClipsShowOneSideOfTheirPath) {
    const FillItem all{rectangle(-5, -5, 50, 50), {}, black};
    Path path = circle({20, 20}, 10);
    path.append(circle({25, 20}, 10));  // the overlap counts as inside too
    const Image inside = draw({PushClip{path, {}}, all, Pop{}}, 40, 40);
    const Image outside = draw({PushClip{path, {}, FillRule::NonZero, true}, all, Pop{}}, 40, 40);
    const Image plain = draw({FillItem{path, {}, black}}, 40, 40);
    for (int y = 0; y < 40; ++y)
        for (int x = 0; x < 40; ++x) {
            // An opaque fill through the clip must give exactly the coverage of the path itself;
            // the inverse may differ by one step of rounding.
            ASSERT_EQ(inside.alpha(x, y), plain.alpha(x, y)) << x << "," << y;
            ASSERT_NEAR(outside.alpha(x, y), 255 - plain.alpha(x, y), 1) << x << "," << y;
        }
}

// Shapes outside an inverted clip continue beyond the target, or the blur would fade at the target's border.
TEST(Raster, InverseClipsInsideBlursReachBeyondTheTarget) {
    const DrawList list{PushBlur{6}, PushClip{circle({30, 30}, 5), {}, FillRule::EvenOdd, true},
                        FillItem{rectangle(-100, -100, 260, 260), {}, black}, Pop{}, Pop{}};
    const Image image = draw(list, 60, 60);
    for (int i = 0; i < 60; ++i) {
        // A blur that saw nothing beyond the target would drop to about half here. The hole is 25
        // pixels from each border, over four sigmas, and hardly reaches it.
        EXPECT_GE(image.alpha(i, 0), 254) << i;
        EXPECT_GE(image.alpha(59, i), 254) << i;
    }
    // A hole of radius 5 blurred by 6 leaves exp(-25/72), or 0.71, of the fill at its centre:
    // about 180.
    EXPECT_LT(image.alpha(30, 30), 230);
}

TEST(Raster, BlursAreGaussian) {
    for (const double sigma : {0.4, 1.0, 3.0, 5.0, 8.0, 20.0, 40.0}) {
        const int size = 120;
        const Image image =
            draw({PushBlur{float(sigma)}, FillItem{rectangle(40, 50, 30, 60), {}, red}, Pop{}}, size, size);
        // The share of a Gaussian around `at` that falls between `from` and `to`: about 0.5 at an
        // edge, if the other edge is many sigmas away. For a rectangle, the shares in x and y can
        // be multiplied.
        const auto part = [&](double from, double to, double at) {
            // A pixel itself blurs with a variance of 1/12.
            const double scale = 1 / std::sqrt(2 * (sigma * sigma + 1.0 / 12));
            return (std::erf((to - at) * scale) - std::erf((from - at) * scale)) / 2;
        };
        for (int y = 0; y < size; y += 3)
            for (int x = 0; x < size; x += 3) {
                const double wanted = 255 * part(40, 70, x + 0.5) * part(50, 110, y + 0.5);
                ASSERT_NEAR(image.alpha(x, y), wanted, 4) << sigma << " at " << x << "," << y;
                // Pixels are premultiplied, so pure red equals alpha, and both must be blurred
                // alike.
                ASSERT_EQ(image.at(x, y).r, image.alpha(x, y));
            }
    }
}

// --- Everything together

// One of each kind.
DrawList all_kinds() {
    const std::vector<PaintStop> stops{{1, 0, 0, 0.9f, 0}, {0, 1, 0, 0.5f, 0.4f}, {0, 0, 1, 1, 1}};
    const ShapeBrush brushes[] = {
        LinearBrush{stops, {3, 5}, {60, 70}}, RadialBrush{stops, {50, 50}, {40, 45}, 33},
        ConicBrush{stops, {40, 50}, 20},      DiamondBrush{stops, {50, 40}, 30, 10},
        columns(ImageMode::Repeat),           columns(ImageMode::Reflect),
    };
    DrawList list;
    for (size_t i = 0; i < std::size(brushes); ++i) {
        ShapeItem shape = painted(brushes[i], circle({40, 50}, 37));
        // The first shape hangs over the left border of the target below and the last one over the
        // right, so cut groups of pixels are drawn too.
        shape.transform =
            Affine::translate({double(i) * 55 - 20, double(i % 2) * 60 - 10}) * Affine::rotate(0.1);
        list.push_back(std::make_shared<ShapeItem>(shape));
    }
    // Covers the modes numbered from 0 to Plus; one added after Plus would be left out.
    // Neighbouring circles overlap, so groups also blend with earlier colours.
    for (int i = 0; i <= int(PaintBlend::Plus); ++i) {
        const double x = i * 17;
        list.push_back(PushBlend{PaintBlend(i)});
        list.push_back(FillItem{circle({x, 80}, 22.2), {}, {float(i) / 17, 0.7f, 0.3f, 0.6f}});
        list.push_back(FillItem{circle({x, 95}, 12.7), {}, {0.1f, float(i) / 17, 0.9f, 0.8f}});
        list.push_back(Pop{});
    }
    for (const float sigma : {1.5f, 7.0f, 30.0f}) {
        list.push_back(PushBlur{sigma});
        list.push_back(PushClip{circle({150, 60}, 50), {}, FillRule::EvenOdd, sigma > 5});
        list.push_back(
            StrokeItem{circle({120, 70}, 45), {{9, 4}, 5.5, 4, 1, Join::Round, Cap::Round}, {}, blue});
        list.push_back(PushOpacity{0.4f});
        list.push_back(FillItem{circle({170, 60}, 40), {}, red});
        list.push_back(FillItem{circle({190, 60}, 40), {}, black});
        // Closes the opacity; the next two close the clip and then the blur.
        list.push_back(Pop{});
        list.push_back(Pop{});
        list.push_back(Pop{});
    }
    return list;
}

TEST(Raster, ThreadsAndInstructionsChangeNoByte) {
    // The width is no multiple of 4, 8 or 16, so with each vector size the last group of a row is
    // cut by the border.
    constexpr uint32_t width = 301, height = 139, room = 20;  // `room` must stay untouched
    const DrawList list = all_kinds();
    std::vector<std::vector<uint8_t>> results;
    for (const size_t threads : {1, 8})
        for (const auto level : {SimdLevel::Basic, SimdLevel::Avx2, SimdLevel::Avx512}) {
            set_parallel_threads(threads);
            // This only sets an upper limit, so on a processor without the higher sets some rounds
            // repeat the same code.
            limit_simd_level(level);
            std::vector<uint8_t>& bytes = results.emplace_back(4 * (width + room) * height, uint8_t(77));
            VectorRenderer renderer;
            // The shaper may be empty because the list has no glyph runs.
            ASSERT_TRUE(renderer.draw(list, {}, {bytes.data(), width, height, 4 * (width + room)}));
            // Drawn again, since whatever the renderer keeps must not make a difference.
            ASSERT_TRUE(renderer.draw(list, {}, {bytes.data(), width, height, 4 * (width + room)}));
        }
    set_parallel_threads(0);
    limit_simd_level(SimdLevel::Avx512);
    for (const auto& bytes : results) EXPECT_TRUE(bytes == results[0]);
    for (uint32_t y = 0; y < height; ++y) {
        // Looking at the first result is enough, since the others were just compared with it.
        const auto row = results[0].begin() + 4 * ((width + room) * y + width);
        ASSERT_THAT(std::vector<uint8_t>(row, row + 4 * room), Each(77)) << y;
    }
}

TEST(Raster, ErrorsLeaveTheTargetAsItWas) {
    const double nan = std::nan("");
    // Comes first in each list, so a renderer that drew before it had checked the later items
    // would leave black pixels.
    const FillItem good{rectangle(0, 0, 8, 8), {}, black};
    const auto shape = [](ShapeBrush brush, const Path& path) {
        return std::make_shared<ShapeItem>(painted(std::move(brush), path));
    };
    const std::vector<PaintStop> stops{{0, 0, 0, 1, 0}, {1, 1, 1, 1, 1}};
    Path flat;
    flat.move_to({0, 5});
    flat.line_to({9, 5});
    ImageBrush wide = columns(ImageMode::Repeat);
    // Only the width grows, not the pixels, so the drawing must fail before it reads them.
    wide.width = 9000;
    const auto bad_run = [](const GlyphRun&, size_t item) -> Result<RunShapes, PaintError> {
        return fail(PaintError{PaintError::BadFont{"item " + std::to_string(item)}});
    };
    const struct {
        DrawList list;
        const char* message;
    } cases[] = {
        {{good, FillItem{good.path, {}, {0, float(nan), 0, 1}}}, "유한하지 않은 변형 또는 색"},
        {{good, FillItem{rectangle(0, nan, 1, 1), {}, black}}, "유한하지 않은 채우기 경로"},
        {{good, shape(columns(ImageMode::Fit), flat)}, "무늬를 맞출 면적이 없다"},
        {{good, shape(wide, good.path)}, "이미지 무늬가 장치 크기 한도를 넘었다"},
        {{good, shape(DiamondBrush{stops, {0, 0}, 1e-200, 0}, good.path)},
         "마름모 붓의 변형을 되돌릴 수 없다"},
        {{good, GlyphRun{}}, "item 1"},
        // The first error is reported.
        {{good, FillItem{rectangle(0, nan, 1, 1), {}, black}, GlyphRun{}}, "유한하지 않은 채우기 경로"},
    };
    for (const auto& test : cases) {
        std::vector<uint8_t> bytes(4 * 8 * 8, 5);
        const auto drawn = VectorRenderer().draw(test.list, bad_run, {bytes.data(), 8, 8, 32});
        ASSERT_FALSE(drawn) << test.message;
        const std::string text = std::visit(
            [](const auto& error) {
                // Kinds of error without a reason give an empty text, which matches none of the
                // messages.
                if constexpr (requires { error.reason; })
                    return error.reason;
                else
                    return std::string();
            },
            drawn.error().what);
        EXPECT_EQ(text, test.message);
        EXPECT_THAT(bytes, Each(5));
    }
}

TEST(Raster, DiamondsHaveALargestArea) {
    const std::vector<PaintStop> stops{{0, 0, 0, 1, 0}, {1, 1, 1, 1, 1}};
    std::vector<uint8_t> bytes(size_t(4) * 6000 * 6000);
    // The rectangle reaches to 6991, but the message names 6000×6000: only the part within the
    // target counts.
    const auto item = std::make_shared<ShapeItem>(
        painted(DiamondBrush{stops, {0, 0}, 100, 0}, rectangle(-9, -9, 7000, 7000)));
    const auto drawn = VectorRenderer().draw({item}, {}, {bytes.data(), 6000, 6000, 24000});
    ASSERT_FALSE(drawn);
    EXPECT_EQ(std::get<PaintError::Unsupported>(drawn.error().what).reason,
              "마름모 그러데이션 범위 6000×6000가 한도를 넘었다");
}

}  // namespace
}  // namespace stage
