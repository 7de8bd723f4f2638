/*
 * Tests painting into memory without a GPU. The main test paints each list twice with one painter,
 * once as a whole picture and once as a part, and expects the same bytes wherever the part lies.
 * It also limits how large the part may be, since returning the whole picture would pass the
 * comparison too. The other test covers sizes that must be refused.
 */
#include "stage-paint/painter.h"

#include <gmock/gmock.h>

#include "stage-paint/fonts/test_font.h"

namespace stage {
namespace {

constexpr uint32_t width = 150, height = 90;

Path box(double x, double y, double w, double h) {
    Path path;
    path.move_to({x, y});
    path.line_to({x + w, y});
    path.line_to({x + w, y + h});
    path.line_to({x, y + h});
    return path;
}

GlyphRun stroked_text() {
    using namespace testing_fonts;
    GlyphRun run = test_run(make_font(font_tables({{}, {100, 600, 700}})), {{1, 40.3f, 60}, {1, 70, 60}}, 50);
    run.stroke = StrokeStyle{.width = 3};
    return run;
}

TEST(PaintPart, IsThatPartOfTheWhole) {
    const std::vector<PaintStop> stops{{1, 0, 0, 1, 0}, {0, 0, 1, 0.5f, 1}};
    ShapeItem shape;
    shape.path = box(70, 20, 30, 30);
    shape.brush = DiamondBrush{stops, {85, 35}, 15, 20};
    const FillItem fill{box(61.5, 30, 20, 20), {}, {0, 0.5f, 0, 0.7f}};
    const struct {
        const char* what;
        DrawList list;
        std::optional<PixelRect> wanted;
        // The fill spans 61.5 to 81.5, so it touches the columns 61 to 81, which makes 21. Under
        // the clip, which begins at 70 and ends above row 35, 12 columns and 5 rows of it remain.
        // The blur adds 12 rows on both sides, so rows 30 to 50 become 18 to 62.
        PixelRect area;  // the smallest area that is enough
    } cases[] = {
        {"a fill", {fill}, {}, {61, 30, 21, 20}},
        {"a gradient", {std::make_shared<ShapeItem>(shape)}, PixelRect{75, 0, 20, 40}, {75, 20, 20, 20}},
        {"text", {stroked_text()}, PixelRect{50, 10, 60, 70}, {50, 23, 52, 39}},
        {"a blur", {PushBlur{4}, fill, Pop{}}, PixelRect{-10, -10, 70, 200}, {50, 18, 10, 44}},
        {"a clip", {PushClip{box(70, 0, 40, 35), {}}, fill, Pop{}}, {}, {70, 30, 12, 5}},
        {"beside it", {fill}, PixelRect{0, 0, 50, 90}, {}},
        {"nothing", {}, {}, {}},
    };
    for (const auto& test : cases) {
        // Starts out as zeros, because paint_pixels() draws over the existing pixels.
        std::vector<uint8_t> whole(4 * width * height);
        VectorPainter painter;
        ASSERT_TRUE(paint_pixels(painter, test.list, {whole.data(), width, height, 4 * width}));
        const auto memory = [](size_t bytes) {
            // The array form frees the memory with delete[]. The returned pointer shares its
            // ownership.
            std::shared_ptr<uint8_t[]> pixels(new uint8_t[bytes]);
            // Bytes other than zero show whether the painter relies on memory that is already
            // cleared.
            std::fill_n(pixels.get(), bytes, uint8_t(99));
            return std::shared_ptr<uint8_t>(pixels, pixels.get());
        };
        const auto part = paint_draw_list_part(painter, test.list, width, height, 8192, memory, test.wanted);
        ASSERT_TRUE(part) << test.what;
        const PixelRect& area = part->area;
        // The common area is only equal to the expected one if the part contains all of it.
        EXPECT_EQ(irect_intersection(area, test.area), test.area) << test.what << debug_pixel_rect(area);
        // Leaves some room for rounding to groups of pixels and the like: the fill may take 39 ×
        // 26 = 1014 pixels, far fewer than the 13500 of the picture.
        EXPECT_LE(area.width * area.height, (test.area.width + 18) * (test.area.height + 6)) << test.what;
        for (uint32_t y = 0; y < area.height; ++y) {
            const uint8_t* row = part->pixels.get() + size_t(4) * y * area.width;
            // Row y of the part lies area.y rows further down in the whole picture and starts at
            // column area.x.
            const uint8_t* same = &whole[4 * ((y + uint32_t(area.y)) * width + uint32_t(area.x))];
            ASSERT_EQ(std::vector(row, row + 4 * area.width), std::vector(same, same + 4 * area.width))
                << test.what << " " << y;
        }
    }
}

TEST(PaintPart, NeedsASize) {
    VectorPainter painter;
    for (const auto& [w, h] : {std::pair(0u, 5u), {5u, 0u}, {8193u, 5u}}) {
        // No area is given, so 8193 is one more than the largest side. The memory source is an
        // empty function that would throw if called, so the size must be refused before that.
        const auto part = paint_draw_list_part(painter, {}, w, h, 8192, {});
        ASSERT_FALSE(part);
        EXPECT_EQ(fmt_paint_error(part.error()),
                  "그릴 크기가 맞지 않는다: " + std::to_string(w) + "×" + std::to_string(h));
    }
}

}  // namespace
}  // namespace stage
