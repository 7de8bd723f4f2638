/*
 * Draws small fonts, most of them built in memory, onto a picture of 40 by 40 pixels and compares
 * single pixels or the text of the error. The first tests cover where runs put their glyphs and
 * what a painter keeps between runs, the next ones damaged or unusual faces, and the last ones
 * colour glyphs. For those, short functions build paints that can be nested, color_table joins
 * them into a COLR table and color_font adds the outlines and the palette. Tests that are about
 * reuse draw several times with one painter; paint_run and error_of take a new one each time.
 */
#include <gmock/gmock.h>

#include "base/files.h"
#include "stage-paint/fonts/test_font.h"
#include "stage-paint/painter.h"

namespace stage {
namespace {

using namespace testing_fonts;

struct Pixel {
    int r, g, b, a;
    bool operator==(const Pixel&) const = default;
};
// GoogleTest finds this function by its name and uses it to show pixels in failures.
void PrintTo(const Pixel& p, std::ostream* out) {
    *out << p.r << "," << p.g << "," << p.b << "," << p.a;
}

constexpr int side = 40;

struct Image {
    // Starts transparent, with four bytes per pixel and no gaps between rows.
    std::vector<uint8_t> bytes = std::vector<uint8_t>(size_t(4 * side * side));
    // Both coordinates must be from 0 to 39, since nothing checks them. The pixel (11, 13) begins
    // at byte 4 * (13 * 40 + 11) = 2124.
    Pixel at(int x, int y) const {
        const uint8_t* p = &bytes[size_t(4 * (y * side + x))];
        return {p[0], p[1], p[2], p[3]};
    }
};

// Returns the picture or the error's text.
Result<Image, std::string> paint(VectorPainter& painter, const DrawList& list) {
    Image image;
    const auto painted = paint_pixels(painter, list, {image.bytes.data(), side, side, 4 * side});
    if (!painted) return fail(fmt_paint_error(painted.error()));
    return image;
}
// An error is recorded as a failure but doesn't stop the test: the checks that follow see an empty
// picture.
Image paint_run(const GlyphRun& run) {
    VectorPainter painter;
    const auto image = paint(painter, {run});
    if (!image) ADD_FAILURE() << image.error();
    return image.value_or(Image{});
}
std::string error_of(const GlyphRun& run) {
    VectorPainter painter;
    const auto image = paint(painter, {run});
    return image ? "none" : image.error();
}

// Changes a copy, so that all cases can start from the same run.
GlyphRun with(GlyphRun run, const std::function<void(GlyphRun&)>& change) {
    change(run);
    return run;
}

// A box of 5 by 7 pixels at size 10, one pixel to the right of the pen.
const std::vector<TestGlyph> boxes{{}, {100, 600, 700}};

TEST(GlyphRun, OutlinesStandWhereTheRunSays) {
    // Glyph 0 is empty and leaves no trace. Glyph 1 has its pen at (10, 20), so its box covers x
    // from 11 to 16 and y from 13 to 20. The points below are the pixels just inside and outside
    // of its edges. Scaling, for example, moves the left edge to 2 * 11 - 15 = 7, and 2 of
    // emboldening moves it to 9.
    const GlyphRun plain = test_run(make_font(font_tables(boxes)), {{0, 0, 0}, {1, 10, 20}});
    const struct {
        const char* what;
        std::function<void(GlyphRun&)> change;
        std::vector<Point> inside, outside;
    } cases[] = {
        {"plain", [](GlyphRun&) {}, {{11, 13}, {15, 19}}, {{10, 13}, {16, 19}, {11, 12}, {15, 20}}},
        {"scaled",
         [](GlyphRun& r) { r.transform = {2, 0, 0, 2, -15, -25}; },
         {{7, 1}, {16, 14}},
         {{6, 1}, {17, 14}}},
        {"emboldened",
         [](GlyphRun& r) { r.embolden = 2; },
         {{9, 11}, {17, 21}},
         {{8, 11}, {18, 21}, {9, 10}}},
        {"slanted", [](GlyphRun& r) { r.skew = 45; }, {{18, 13}, {21, 13}, {12, 19}}, {{12, 13}, {19, 19}}},
        {"stroked",
         [](GlyphRun& r) { r.stroke = StrokeStyle{.width = 2}; },
         {{10, 12}, {11, 16}, {16, 20}},
         {{13, 16}, {9, 12}, {17, 20}}},
        {"stroked and turned",
         [](GlyphRun& r) {
             // The turn maps (x, y) to (30 - y, x), so the box covers x from 10 to 17 and y from
             // 11 to 16. The stroke adds one pixel on either side of the edges and leaves the
             // middle empty.
             r.stroke = StrokeStyle{.width = 2};
             r.transform = {0, 1, -1, 0, 30, 0};  // a quarter turn clockwise
         },
         {{17, 10}, {9, 16}},
         {{13, 13}, {18, 9}}},
        {"fitted to pixels",
         [](GlyphRun& r) {
             // The baseline would be at 20.4 and blur the upper and lower edges over two rows.
             // Hinting puts it back on 20, so rows 13 and 19 are full again.
             r.hint = true;
             r.transform.f = 0.4;
         },
         {{11, 13}, {15, 19}},
         {{11, 12}, {15, 20}}},
    };
    // The limits of 250 and 5 leave some room for rounding, but none for an edge that is off by a
    // noticeable part of a pixel.
    for (const auto& test : cases) {
        const Image image = paint_run(with(plain, test.change));
        for (const Point p : test.inside)
            EXPECT_GE(image.at(int(p.x), int(p.y)).a, 250) << test.what << " " << p.x << "," << p.y;
        for (const Point p : test.outside)
            EXPECT_LE(image.at(int(p.x), int(p.y)).a, 5) << test.what << " " << p.x << "," << p.y;
    }
}

TEST(GlyphRun, GlyphsOutsideOfTheTargetReachInWithABlur) {
    // The box ends at x = -4 and its stroke at -3, so without the blur nothing touches column 0.
    GlyphRun run = test_run(make_font(font_tables(boxes)), {{1, -10, 20}});
    run.stroke = StrokeStyle{.width = 2};
    VectorPainter painter;
    EXPECT_EQ(paint(painter, {run})->at(0, 16).a, 0);
    EXPECT_GT(paint(painter, {PushBlur{5}, run, Pop{}})->at(0, 16).a, 20);
}

TEST(GlyphRun, FontsAreKnownByTheirBytesAndNotKeptAlive) {
    // One painter for all fonts, as a new one each time would have nothing old to mix up.
    VectorPainter painter;
    for (int i = 0; i < 6; ++i) {  // a new font may get the address of an old one
        // The right edge is at width / 100 pixels, different for each font, so an outline left
        // over from an earlier font would show.
        const int width = 200 + 100 * i;
        GlyphRun run = test_run(make_font(font_tables({{}, {100, width, 700}})), {{1, 0, 20}});
        const std::weak_ptr font = run.font.bytes;
        const auto image = paint(painter, {run, run});
        ASSERT_TRUE(image);
        EXPECT_EQ(image->at(width / 100 - 1, 15).a, 255);
        EXPECT_EQ(image->at(width / 100, 15).a, 0);
        // Lets go of the last holder in this test. If the bytes live on, the painter is holding
        // them.
        run = {};
        EXPECT_TRUE(font.expired());
    }
}

TEST(GlyphRun, ExtremeNumbersAreDrawnToo) {
    const SharedBytes font = make_font(font_tables(boxes));
    for (const float size : {1e-40f, 1e-3f, 3e4f, 3e38f})
        for (int how = 0; how < 8; ++how) {
            // The bits of `how` switch hinting, emboldening and the stroke. If the first two are
            // both on, the emboldening is 3e38, which at size 1e-40 would be 3e78 em without the
            // limit in outline_style.
            GlyphRun run = test_run(font, {{1, 0, 20}}, size);
            run.hint = how & 1;
            if (how & 2) run.embolden = how & 1 ? 3e38f : 1;
            if (how & 4) run.stroke = StrokeStyle{.width = 2};
            EXPECT_EQ(error_of(run), "none") << size << " " << how;
        }
}

// Draws one glyph in more ways than are kept.
TEST(GlyphRun, ManyStylesInOneList) {
    const SharedBytes font = make_font(font_tables(boxes));
    DrawList list;
    // Each width is a style of its own, and 40 of them are more than the 32 sets that a face
    // keeps, so the oldest ones are dropped along the way.
    for (int i = 0; i < 40; ++i) {
        GlyphRun run = test_run(font, {{1, 0, 20}});
        run.stroke = StrokeStyle{.width = 0.5 + i / 40.0};
        list.push_back(run);
    }
    VectorPainter painter;
    // The edge is at x = 1 and even the widest stroke, 1.475, only reaches 1.74. The pixel is
    // opaque because many strokes lie on top of each other, so missing ones would show.
    EXPECT_EQ(paint(painter, list)->at(1, 16).a, 255);
}

// --- Faces

TEST(Face, IsCheckedOnFirstUse) {
    const auto change = [](const char* tag, std::function<void(Table&)> how) {
        // Copies its captures, since the cases call it long after `change` has returned. A tag
        // that the font lacks gets an empty table, which is how one case below adds a COLR table
        // of 14 zeros.
        return [=](Tables& tables) { how(tables[tag]); };
    };
    const auto cut = [&](const char* tag, size_t size) {
        return change(tag, [=](Table& table) { table.bytes.resize(size); });
    };
    const auto colors = [](Table colr) {
        return [=](Tables& tables) {
            tables["COLR"] = colr;
            tables["CPAL"] = test_palette();
        };
    };
    const struct {
        std::function<void(Tables&)> change;
        const char* error;
    } cases[] = {
        {[](Tables&) {}, "none"},
        {change("head", [](Table& t) { t.set16(18, 8); }),
         "글꼴을 읽을 수 없다: head 표의 글꼴 단위가 잘못됐다"},
        {change("head", [](Table& t) { t.set16(18, 16385); }),
         "글꼴을 읽을 수 없다: head 표의 글꼴 단위가 잘못됐다"},
        {change("head", [](Table& t) { t.set16(18, 16); }), "none"},
        {cut("head", 53), "글꼴을 읽을 수 없다: head 표가 너무 짧다"},
        {[](Tables& t) { t.erase("maxp"); }, "글꼴을 읽을 수 없다: maxp 표가 없다"},
        {colors(Table().u16({2, 0}).u32({0, 0}).u16({0})), "그리는 도구가 지원하지 않는다: COLR 버전 2"},
        {colors(Table().u16({0, 9}).u32({14, 0}).u16({0})),
         "글꼴을 읽을 수 없다: COLR 표의 목록이 표 밖으로 나간다"},
        {colors(Table().u16({0, 0}).u32({0, 0}).u16({0})), "none"},
        {change("COLR", [](Table& t) { t.bytes.resize(14); }), "글꼴을 읽을 수 없다: CPAL 표가 없다"},
        {[&](Tables& t) {
             // Has to come first, because it puts in the palette that the next line changes.
             colors(Table().u16({0, 0}).u32({0, 0}).u16({0}))(t);
             t["CPAL"].set16(12, 5);
         },
         "그리는 도구가 지원하지 않는다: 0번 레코드에서 시작하지 않는 기본 팔레트"},
    };
    for (const auto& test : cases) {
        Tables tables = font_tables(boxes);
        test.change(tables);
        EXPECT_EQ(error_of(test_run(make_font(tables), {{1, 0, 20}}, 1)), test.error);
    }
}

TEST(Face, ReachesNowhereBeyondItsFile) {
    const std::vector<uint8_t> whole = *make_font(font_tables(boxes));
    // The table that ends last is incomplete as soon as one byte is missing.
    for (const size_t size : {size_t(0), size_t(3), size_t(11), size_t(40), whole.size() - 4}) {
        const auto bytes = std::make_shared<std::vector<uint8_t>>(whole.begin(), whole.begin() + long(size));
        EXPECT_THAT(error_of(test_run(bytes, {{1, 0, 20}})), testing::StartsWith("글꼴을 읽을 수 없다: "))
            << size;
    }
    // Whichever byte is changed, drawing ends with either a picture or an error.
    for (size_t at = 0; at < whole.size(); at += 3) {
        auto bytes = std::make_shared<std::vector<uint8_t>>(whole);
        (*bytes)[at] ^= 0xa5;
        // The result doesn't matter, as both outcomes are fine. Only a crash or an endless loop
        // would make this fail.
        error_of(test_run(bytes, {{1, 0, 20}}));
    }
}

TEST(Face, BitmapsAloneAreRefused) {
    // Needs this font to be installed: without the file the test fails instead of being skipped.
    const auto file = read_file("/usr/share/fonts/truetype/noto/NotoColorEmoji.ttf");
    ASSERT_TRUE(file);
    const auto font = std::make_shared<std::vector<uint8_t>>(file->begin(), file->end());
    EXPECT_EQ(error_of(test_run(font, {{100, 0, 20}})),
              "그리는 도구가 지원하지 않는다: 윤곽선 없는 비트맵 글리프");
}

// --- Colour glyphs

constexpr int text_color = 0xffff;
// Fractions in these tables have 14 binary places, so a half is 8192.
constexpr int whole = 16384;  // 1.0

// The number is an index into the palette, or `text_color` for the colour of the run.
Table solid(int index, int alpha = whole) {
    return Table().u8({2}).u16({index, alpha});
}
// The offset counts from the start of this paint, and its own fields take 1 + 3 + 2 = 6 bytes, so
// the child follows directly. As nothing refers to the whole table, paints can be nested and
// placed anywhere.
Table in_glyph(int glyph, const Table& child) {
    return Table().u8({10}).u24(6).u16({glyph}).add(child);
}
Table moved(int x, int y, const Table& child) {
    return Table().u8({14}).u24(8).u16({x, y}).add(child);
}
// Refers to the list given to color_table by position, not by offset, so layers can share paints
// and even form cycles.
Table layers(int first, int count) {
    return Table().u8({1, count}).u32({first});
}
Table color_glyph(int glyph) {
    return Table().u8({11}).u16({glyph});
}
// The fields take 8 bytes, followed by the upper paint and then the lower one, whose offset
// therefore depends on the size of the upper one. Swapping the two changes the result for most
// modes.
Table composite(int mode, const Table& above, const Table& below) {
    return Table().u8({32}).u24(8).u8({mode}).u24(uint32_t(8 + above.size())).add(above).add(below);
}
// Goes from red to blue between x = 100 and 600, and then repeats as `extend` says.
Table gradient(int extend, int to = 600) {
    // The fields end at byte 16, where the colours begin. The third point is straight above the
    // first, so the colour only changes with x.
    Table paint = Table().u8({4}).u24(16).u16({100, 0, to, 0, 100, 100});
    return paint.u8({extend}).u16({2, 0, 0, whole, whole, 2, whole});
}

// Holds the paints of the glyphs from 1 on, and the list of layers.
Table color_table(const std::vector<Table>& glyphs, const std::vector<Table>& list = {}) {
    // The header has 34 bytes. Each list starts with a count of 4 bytes, followed by 6 bytes per
    // glyph or 4 per layer. One glyph and two layers put the layer list at 34 + 4 + 6 = 44 and the
    // first paint at 44 + 4 + 8 = 56.
    const int base = 34, layer_list = base + 4 + 6 * int(glyphs.size());
    const int first = layer_list + 4 + 4 * int(list.size());
    Table paints, colr = Table().u16({1, 0}).u32({0, 0}).u16({0}).u32({base, layer_list, 0, 0, 0});
    colr.u32({int(glyphs.size())});
    for (size_t i = 0; i < glyphs.size(); ++i) {
        // Offsets count from the start of their own list, hence `base` here and `layer_list`
        // below. The size of `paints` before adding is where the next paint will be.
        colr.u16({int(i) + 1}).u32({first + paints.size() - base});
        paints.add(glyphs[i]);
    }
    colr.u32({int(list.size())});
    for (const Table& layer : list) {
        colr.u32({first + paints.size() - layer_list});
        paints.add(layer);
    }
    return colr.add(paints);
}

SharedBytes color_font(const Table& colr) {
    // Glyphs 1 and 2 are the same tall box, and glyph 3 is a lower one further right that overlaps
    // it.
    Tables tables = font_tables({{}, {100, 600, 700}, {100, 600, 700}, {300, 900, 400}});
    tables["COLR"] = colr;
    tables["CPAL"] = test_palette();
    return make_font(tables);
}

constexpr Pixel red{255, 0, 0, 255}, green{0, 255, 0, 255}, blue{0, 0, 255, 255}, none{0, 0, 0, 0};

TEST(ColorGlyph, DrawsItsPaints) {
    // At size 20 the first box covers x from 2 to 12 and the low one from 6 to 18, and row 16
    // crosses both. So x = 4 is only in the first, 9 in both and 15 only in the second.
    const Table red_box = in_glyph(1, solid(0)), blue_low_box = in_glyph(3, solid(2));
    const struct {
        const char* what;
        Table colr;
        Pixel left, both, right;  // where only the first box is, where both are, and where only the second is
    } cases[] = {
        {"flat layers", Table().u16({0, 1}).u32({14, 20}).u16({2, 1, 0, 2}).u16({1, 0, 3, 2}), red, blue,
         blue},
        {"one box", color_table({red_box}), red, red, none},
        {"two layers", color_table({layers(0, 2)}, {red_box, blue_low_box}), red, blue, blue},
        {"moved", color_table({moved(300, 0, red_box)}), none, red, red},
        {"in the text's colour", color_table({in_glyph(1, solid(text_color))}), green, green, none},
        {"a glyph of glyphs", color_table({color_glyph(2), blue_low_box}), none, blue, blue},
        {"cut out by a glyph", color_table({in_glyph(3, red_box)}), none, red, none},
        {"half as strong",
         color_table({composite(5, red_box, solid(0, whole / 2))}),
         {128, 0, 0, 128},
         {128, 0, 0, 128},
         none},
        {"only inside", color_table({composite(5, red_box, blue_low_box)}), none, red, none},
        {"only outside", color_table({composite(7, red_box, blue_low_box)}), red, none, none},
        {"below only inside", color_table({composite(6, red_box, blue_low_box)}), none, blue, none},
        {"a gradient", color_table({in_glyph(1, gradient(0, 110))}), blue, blue, none},
        {"a gradient that repeats",
         color_table({in_glyph(1, gradient(1, 300))}),
         {96, 0, 159, 255},
         {32, 0, 223, 255},
         none},
        {"a gradient that turns back",
         color_table({in_glyph(1, gradient(2, 300))}),
         {96, 0, 159, 255},
         {223, 0, 32, 255},
         none},
    };
    // The repeating gradients have a period of 200 units from 100 on. The middle of pixel 9 is at
    // 475 units, which is 1.875 periods: repeated, that is 0.875 of the way to blue, and turned
    // back, 0.125. This gives a red of 32 and 223.
    for (const auto& test : cases) {
        GlyphRun run = test_run(color_font(test.colr), {{1, 0, 20}}, 20);
        // Neither of the boxes' palette colours is green, so green can only come from the text.
        run.color = {0, 1, 0, 1};
        const Image image = paint_run(run);
        const auto near = [&](int x, int y, Pixel wanted) {
            // The four differences are added up, so a pixel may be off by 12 in total, not in each
            // channel.
            const Pixel p = image.at(x, y);
            EXPECT_LE(std::abs(p.r - wanted.r) + std::abs(p.g - wanted.g) + std::abs(p.b - wanted.b) +
                          std::abs(p.a - wanted.a),
                      12)
                << test.what << " at " << x << ": " << testing::PrintToString(p);
        };
        near(4, 16, test.left);
        near(9, 16, test.both);
        near(15, 16, test.right);
    }
}

TEST(ColorGlyph, FollowsTheTextsColour) {
    const SharedBytes font = color_font(color_table({in_glyph(1, solid(text_color))}));
    // The same glyph in two colours within one list: the set keeps it in one of them, and
    // shape_run has to read the other with recolor.
    GlyphRun first = test_run(font, {{1, 0, 20}}), second = test_run(font, {{1, 10, 20}});
    first.color = {1, 0, 0, 1};
    second.color = {0, 0, 1, 1};
    VectorPainter painter;
    // The second round starts with the glyph already kept, and must not show the colour it was
    // kept in where the other one belongs.
    for (int i = 0; i < 2; ++i) {
        const auto image = paint(painter, {first, second});
        EXPECT_EQ(image->at(3, 16), red);
        EXPECT_EQ(image->at(13, 16), blue);
    }
}

TEST(GlyphRun, ComesBackToItsCoordinates) {
    Tables tables = font_tables({{}, {100, 600, 700}, {100, 600, 700}});
    tables["fvar"] =
        Table().u32({0x10000}).u16({16, 2, 1, 20, 0, 8}).u32({0x77676874, 0, 0, 0x10000}).u16({0, 256});
    // All points of a glyph rise by 100 units towards the end of the axis.
    Table rising;
    // One variation that applies fully at the end of the axis. Its 11 bytes of data say that all
    // points are meant, then eight zeros for x in packed form and eight times 100 for y: four
    // corners and the four extra points that each glyph has.
    rising.u16({1, 10}).u16({11, 0xa000, whole}).u8({0, 0x87, 0x07, 100, 100, 100, 100, 100, 100, 100, 100});
    while (rising.size() % 2) rising.u8({0});
    // The table stores its offsets halved, which is why the data had to be filled up from 21 to 22
    // bytes. Glyph 0 has none, and glyphs 1 and 2 get 11 halves each.
    const int half = rising.size() / 2;
    tables["gvar"].u16({1, 0, 1, 0}).u32({28}).u16({3, 0}).u32({28}).u16({0, 0, half, 2 * half});
    tables["gvar"].add(rising).add(rising);
    VectorPainter painter;
    const SharedBytes font = make_font(tables);
    const struct {
        std::vector<int16_t> coords;
        uint32_t glyph;
        int top;
    } cases[] = {{{whole}, 1, 12}, {{}, 1, 13}, {{whole}, 2, 12}};
    for (const auto& test : cases) {
        GlyphRun run = test_run(font, {{test.glyph, 10, 20}});
        run.coords = test.coords;
        const auto image = paint(painter, {run});
        ASSERT_TRUE(image) << image.error();
        EXPECT_EQ(image->at(13, test.top).a, 255) << test.glyph;
        EXPECT_EQ(image->at(13, test.top - 1).a, 0) << test.glyph;
    }
}

TEST(ColorGlyph, VariesWithItsAxes) {
    // A variable solid colour that loses half its opacity towards the end of the axis.
    const Table paint = Table().u8({3}).u16({0, whole}).u32({0});
    Table colr = color_table({in_glyph(1, paint)});
    // The store of variations goes behind the paints, so its offset is only known now.
    const int store = colr.size();
    colr.u16({1}).u32({12}).u16({1}).u32({22});                       // regions, then one part
    colr.u16({1, 1, 0, whole, whole}).u16({1, 1, 1, 0, -whole / 2});  // grows to the end of the axis; one row
    // Fills in the last of the header's offsets, which color_table left at 0. The two lower bytes
    // are enough for a table this small.
    colr.bytes[30 + 2] = uint8_t(store >> 8);
    colr.bytes[30 + 3] = uint8_t(store);
    Tables tables = font_tables(boxes);
    tables["COLR"] = colr;
    tables["CPAL"] = test_palette();
    tables["fvar"] =
        Table().u32({0x10000}).u16({16, 2, 1, 20, 0, 4}).u32({0x77676874, 0, 0, 0x10000}).u16({0, 256});
    GlyphRun run = test_run(make_font(tables), {{1, 0, 20}});
    const struct {
        std::vector<int16_t> coords;
        int alpha;
    } cases[] = {{{}, 255}, {{whole}, 128}, {{whole / 2}, 191}, {{-whole}, 255}};
    for (const auto& test : cases) {
        run.coords = test.coords;
        EXPECT_NEAR(paint_run(run).at(3, 16).a, test.alpha, 1);
    }
}

TEST(ColorGlyph, HostileGraphsEnd) {
    Table deep = in_glyph(1, solid(0));
    // Without a cycle or much data, yet nested deeper than is allowed.
    for (int i = 0; i < 64; ++i) deep = moved(1, 0, deep);
    // Each layer draws the next one twice.
    std::vector<Table> doubled;
    // Followed to the end, 40 such layers would draw the last one 2^40 times. The depth limit
    // stops this early.
    for (int i = 0; i < 40; ++i) doubled.push_back(composite(3, layers(i + 1, 1), layers(i + 1, 1)));
    doubled.push_back(in_glyph(1, solid(0)));
    // So small that a double can't count its repetitions one by one.
    Table tiny = gradient(1, 300);
    // Each step scales by 1/16384, so four of them give 2^-56. The box then spans about 1.8e17
    // periods, of which Spread adds at most 500.
    for (int i = 0; i < 4; ++i) tiny = Table().u8({20}).u24(6).u16({1}).add(tiny);
    const std::string bad = "글꼴을 읽을 수 없다: ", unsupported = "그리는 도구가 지원하지 않는다: ";
    const struct {
        Table colr;
        std::string error;
    } cases[] = {
        {color_table({layers(0, 1)}, {layers(0, 1)}), bad + "Paint cycle detected in COLRv1 glyph."},
        {color_table({color_glyph(2), color_glyph(1)}), bad + "Paint cycle detected in COLRv1 glyph."},
        {color_table({deep}), bad + "Depth limit exceeded in COLRv1 glyph."},
        {color_table({layers(0, 1)}, doubled), bad + "Depth limit exceeded in COLRv1 glyph."},
        {color_table({color_glyph(3)}), bad + "No COLRv1 glyph found for glyph id: 3"},
        {color_table({layers(0, 2)}, {solid(0)}), bad + "font data was absent or malformed"},
        {color_table({in_glyph(1, solid(3))}), "none"},
        {color_table({in_glyph(1, tiny)}), "none"},
        {color_table({in_glyph(1, solid(4))}), bad + "색 글리프 1의 팔레트 번호 또는 색 정지점 오류"},
        {Table().u16({0, 1}).u32({14, 20}).u16({1, 1, 0, 1}).u16({1, 4}),
         bad + "색 글리프 1의 팔레트 번호 또는 색 정지점 오류"},
    };
    for (const auto& test : cases)
        EXPECT_EQ(error_of(test_run(color_font(test.colr), {{1, 0, 20}})), test.error);

    // This font is drawn without complaint as long as it isn't emboldened, so the error comes from
    // the run and not from the file.
    GlyphRun run = test_run(color_font(color_table({in_glyph(1, solid(0))})), {{1, 0, 20}});
    run.embolden = 0.5f;
    EXPECT_EQ(error_of(run), unsupported + "색 글리프의 윤곽선과 가짜 굵게");
}

}  // namespace
}  // namespace stage
