/*
 * Pins down which draw lists pass check_draw_list and the exact message for each one that is
 * rejected. The tests are tables of lists, items or edits to a valid glyph run, and a loop sends
 * every case through the local check helper, which turns the outcome into a string. A change to
 * the wording of a reason, or to the order in which rules are applied, can therefore fail a case.
 */
#include "stage-paint/check.h"

#include <gmock/gmock.h>

#include "stage-paint/fonts/test_font.h"

namespace stage {
namespace {

using namespace testing_fonts;

const double nan = std::nan("");
const float nan32 = std::nanf("");
// Opaque black at offset 0 and opaque white at offset 1. These stops are valid, so a brush that
// uses them is rejected for its geometry alone.
const std::vector<PaintStop> two_stops{{0, 0, 0, 1, 0}, {1, 1, 1, 1, 1}};

// The path is one horizontal segment, so its length is the argument itself and dash counts are
// easy to work out. A NaN length gives a path that isn't finite.
Path line(double length) {
    Path path;
    path.move_to({0, 0});
    path.line_to({length, 0});
    return path;
}

std::string check(const DrawList& list) {
    FontCache fonts;
    CheckedPictures pictures;
    const auto checked = check_draw_list(list, fonts, pictures);
    return checked ? "good" : fmt_paint_error(checked.error());
}
// These must match the texts for BadInput and Unsupported in fmt_paint_error, so a case also fixes
// the kind of error.
const std::string bad = "그릴 값이 틀렸다: ", unsupported = "그리는 도구가 지원하지 않는다: ";

TEST(CheckDrawList, GroupsAndTheirValues) {
    // Opens and closes the same number of groups. The opacity of 5 is part of the test: values
    // above 1 are accepted.
    const auto nested = [](size_t depth) {
        DrawList list(depth, PushOpacity{5});
        list.insert(list.end(), depth, Pop{});
        return list;
    };
    const std::string value = bad + "잘못된 클립, 흐림 또는 불투명도";
    // Several cases leave their group open and still expect the error about the value, so a bad
    // value has to be reported before the missing pop. An infinite blur counts as a bad value, not
    // as one above the limit of 256.
    const struct {
        DrawList list;
        std::string result;
    } cases[] = {
        {{}, "good"},
        {nested(64), "good"},
        {nested(65), unsupported + "그리기 묶음 64단계 초과"},
        {{Pop{}}, bad + "열지 않은 묶음을 닫았다"},
        {{PushBlend{}}, bad + "닫지 않은 그리기 묶음"},
        {{PushOpacity{nan32}}, value},
        {{PushClip{line(nan), {}}}, value},
        {{PushBlur{256}, Pop{}}, "good"},
        {{PushBlur{256.01f}}, unsupported + "표준편차 256px 초과 흐림"},
        {{PushBlur{0}}, value},
        {{PushBlur{nan32}}, value},
        {{PushBlur{INFINITY}}, value},
    };
    for (const auto& test : cases) EXPECT_EQ(check(test.list), test.result);
}

TEST(CheckDrawList, Strokes) {
    const std::string value = bad + "잘못된 선 굵기, 마이터 한계 또는 점선";
    // A dash and its gap count as one piece. With 0.5 for each, a length of 131,072 gives exactly
    // the 131,072 pieces allowed per item, and half a unit more is too much. Enlarging counts too:
    // 70,000 pieces at scale 2 become 140,000.
    const auto dashed = [](double length, double dash, double scale = 1) {
        return StrokeItem{line(length), {.dashes = {dash, dash}}, Affine::scale(scale, scale), {}};
    };
    const std::string item = bad + "항목의 점선 예상 조각 수가 131,072개를 넘거나 유한하지 않다",
                      all = bad + "한 번 그리는 점선 예상 조각 수가 262,144개를 넘는다";
    // A dash of length 0 is fine as long as the pattern as a whole has a length. Two dashes of
    // 1e308 add up to infinity, which is rejected. Three items of 100,000 pieces each pass alone
    // but exceed the 262,144 allowed together.
    const struct {
        DrawList list;
        std::string result;
    } cases[] = {
        {{StrokeItem{line(9), {.dashes = {0, 2}}, {}, {}}}, "good"},
        {{StrokeItem{line(nan), {}, {}, {}}}, bad + "유한하지 않은 선 경로"},
        {{StrokeItem{line(9), {}, Affine::translate({nan, 0}), {}}}, value},
        {{StrokeItem{line(9), {.width = -1}, {}, {}}}, value},
        {{StrokeItem{line(9), {.miter_limit = -1}, {}, {}}}, value},
        {{StrokeItem{line(9), {.dashes = {0, 0}}, {}, {}}}, value},
        {{StrokeItem{line(9), {.dashes = {3, -1}}, {}, {}}}, value},
        {{dashed(131'072, 0.5)}, "good"},
        {{dashed(131'072.5, 0.5)}, item},
        {{dashed(70'000, 0.5, 2)}, item},
        {{dashed(70'000, 0.5, 0.1)}, "good"},
        {{dashed(9, 1e308)}, item},
        {{dashed(100'000, 0.5), dashed(100'000, 0.5)}, "good"},
        {{dashed(100'000, 0.5), dashed(100'000, 0.5), dashed(100'000, 0.5)}, all},
    };
    for (const auto& test : cases) EXPECT_EQ(check(test.list), test.result);
}

TEST(CheckDrawList, Brushes) {
    const auto shape = [](ShapeBrush brush, Affine place = {}) {
        ShapeItem item;
        item.path = line(9);
        item.brush = std::move(brush);
        item.brush_transform = place;
        return std::make_shared<const ShapeItem>(item);
    };
    // The height is 1, so the pixels must be exactly width * 4 bytes.
    const auto image = [](std::vector<uint8_t> pixels, uint32_t width = 1) {
        return ImageBrush{std::make_shared<std::vector<uint8_t>>(std::move(pixels)), width, 1};
    };
    const std::string value = bad + "단색, 그러데이션의 위치·반경 또는 미리 곱한 무늬 픽셀이 잘못됐다",
                      stops = bad + "그러데이션 멈춤의 개수, 위치 또는 색이 잘못됐다",
                      place = bad + "잘못된 도형 경로나 붓 변형";
    const auto linear = [](std::vector<float> offsets) {
        LinearBrush brush{{}, {0, 0}, {1, 0}};
        for (const float offset : offsets) brush.stops.push_back({0, 0, 0, 1, offset});
        return brush;
    };
    // A plain colour ignores its brush transform, so even scale 0 passes, while a gradient needs
    // one that can be inverted. The focus of a radial gradient must lie inside the circle: with
    // radius 2, a distance of 1.9 passes and 2 doesn't. Equal offsets are allowed, descending ones
    // aren't.
    const struct {
        DrawItem item;
        std::string result;
    } cases[] = {
        {shape(Rgba{0, 0, 0, 1}, Affine::scale(0, 0)), "good"},
        {shape(linear({0, 1}), Affine::scale(0, 1)), place},
        {shape(Rgba{0, nan32, 0, 1}), value},
        {shape(LinearBrush{two_stops, {1, 1}, {1, 1}}), value},
        {shape(RadialBrush{two_stops, {0, 0}, {2, 0}, 2}), value},
        {shape(RadialBrush{two_stops, {0, 0}, {1.9, 0}, 2}), "good"},
        {shape(RadialBrush{two_stops, {0, 0}, {0, 0}, 1e300}), value},
        {shape(ConicBrush{two_stops, {0, 0}, nan}), value},
        {shape(DiamondBrush{two_stops, {0, 0}, 1e-6, 0}), value},
        {shape(linear({0, 0.5, 0.5, 1})), "good"},
        {shape(linear({0, 0.6f, 0.4f})), stops},
        {shape(linear({0, 1.5f})), stops},
        {shape(linear({0})), stops},
        {shape(image({128, 0, 0, 128})), "good"},
        {shape(image({255, 0, 0, 128})), value},
        {shape(image({0, 0, 0, 0}, 2)), value},
        {shape(image({}, 0)), value},
    };
    for (const auto& test : cases) EXPECT_EQ(check({test.item}), test.result);
}

TEST(CheckDrawList, GlyphRuns) {
    Tables tables = font_tables({{}, {100, 600, 700}});
    // Declares a single variation axis, so a run may give one coordinate or none, and two are
    // rejected. In 2.14 format 16384 is 1, the end of the range, and -16385 is just below -1.
    tables["fvar"] = Table().u32({0x10000}).u16({16, 2, 1, 20, 0, 4});
    const SharedBytes font = make_font(tables);
    const std::string value = bad + "잘못된 글꼴 크기, 굵기, 기울임, 불투명도 또는 위치",
                      coords = bad + "글꼴의 축 수 또는 정규화 좌표 범위를 벗어났다";
    const struct {
        std::function<void(GlyphRun&)> change;
        std::string result;
    } cases[] = {
        {[](GlyphRun&) {}, "good"},
        {[](GlyphRun& r) { r.font.index = 1; }, "글꼴을 읽을 수 없다: 글꼴의 표 목록을 읽을 수 없다"},
        {[](GlyphRun& r) { r.size = 0; }, value},
        {[](GlyphRun& r) { r.size = 1e-40f; }, "good"},
        {[](GlyphRun& r) { r.embolden = -1; }, value},
        {[](GlyphRun& r) { r.glyphs[0].x = nan32; }, value},
        {[](GlyphRun& r) { r.glyphs.push_back({2}); }, bad + "글꼴 범위를 벗어난 글리프 ID 2"},
        {[](GlyphRun& r) { r.coords = {16384}; }, "good"},
        {[](GlyphRun& r) { r.coords = {-16385}; }, coords},
        {[](GlyphRun& r) {
             r.coords = {0, 0};
         },
         coords},
        {[](GlyphRun& r) { r.stroke = StrokeStyle{.width = -1}; },
         bad + "잘못된 선 굵기, 마이터 한계 또는 점선"},
        // The outline is 2.4 em long.
        {[](GlyphRun& r) {
             r.stroke = StrokeStyle{.dashes = {1e-4, 1e-4}};
         },
         "good"},
        {[](GlyphRun& r) {
             // The estimate grows with the font size. At size 9 the outline is 21.6 pixels long,
             // and 21.6 / 0.00018 gives 120,000 pieces, which is within the limit; the next case
             // keeps the larger size of test_run and goes over it.
             r.stroke = StrokeStyle{.dashes = {9e-5, 9e-5}}, r.size = 9;
         },
         "good"},
        {[](GlyphRun& r) {
             r.stroke = StrokeStyle{.dashes = {9e-5, 9e-5}};
         },
         bad + "항목의 점선 예상 조각 수가 131,072개를 넘거나 유한하지 않다"},
    };
    for (const auto& test : cases) {
        // Each case gets a new run, so an edit can't leak into the next one.
        GlyphRun run = test_run(font, {{1}});
        test.change(run);
        EXPECT_EQ(check({run}), test.result);
    }
}

}  // namespace
}  // namespace stage
