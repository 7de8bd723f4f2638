/*
 * Tests the font check by building small fonts in memory, spoiling them and comparing the whole
 * error text. Most faults are changes to single tables of a sound font, while cut files, foreign
 * files and collections are built as bytes. The last test reads measures from tables written at
 * the exact offsets that the readers use, so a change of layout there must be made here as well.
 */
#include "stage-text/fonts/font_check.h"

#include <gmock/gmock.h>

#include <functional>

#include "stage-text/testing.h"

namespace stage {
namespace {

using testing::Bytes, testing::Tables;

// An empty result means that the file was accepted.
std::string fault(const SharedBytes& file) {
    const auto faces = check_font_faces(*file);
    return faces ? "" : fmt_text_error(faces.error());
}

// Each case starts from a sound font and makes one change. The bytes changed in cmap belong to a
// single subtable at byte 12, so 18 is the low half of its length and 24 the high half of its
// group count.
TEST(FontCheck, NamesTheFaultOfAFace) {
    const std::string cmap = "글자 표(cmap)가 깨졌다: ";
    const struct {
        const char* what;
        std::function<void(Tables&)> change;
        // Written without the prefix for the file and the face, which is added at the comparison.
        // Empty if the font must be accepted.
        std::string message;
    } cases[] = {
        {"whole", [](Tables&) {}, ""},
        {"no cmap", [](Tables& t) { t.erase("cmap"); }, "필수 표 'cmap'가 없다"},
        {"version", [](Tables& t) { t["cmap"].set16(0, 1); }, cmap + "판 번호가 0이 아니다"},
        {"no subtables", [](Tables& t) { t["cmap"].set16(2, 0); },
         cmap + "하위 표 목록이 비었거나 표 밖으로 나간다"},
        {"too many subtables", [](Tables& t) { t["cmap"].set16(2, 65535); },
         cmap + "하위 표 목록이 비었거나 표 밖으로 나간다"},
        {"subtable outside", [](Tables& t) { t["cmap"].set16(8, 9); }, cmap + "하위 표가 표 밖을 가리킨다"},
        {"format", [](Tables& t) { t["cmap"].set16(12, 5); }, cmap + "모르는 하위 표 형식이다"},
        {"short subtable", [](Tables& t) { t["cmap"].set16(18, 15); }, cmap + "하위 표 길이가 짧다"},
        {"long subtable", [](Tables& t) { t["cmap"].set16(18, 999); }, cmap + "하위 표가 표 밖으로 나간다"},
        {"huge group count", [](Tables& t) { t["cmap"].set16(24, 0xFFFF); },
         cmap + "하위 표의 항목 수가 길이와 맞지 않는다"},
        {"odd segments",
         [](Tables& t) {
             // The subtable is 24 bytes long, just enough for one segment, whose doubled count
             // would be 2. The field holds 3 instead, which can't be twice anything.
             t["cmap"] = Bytes{}.u16({0, 1, 3, 1, 0, 12, 4, 24, 0, 3, 0, 0, 0, 0, 0, 0, 0, 0});
         },
         cmap + "하위 표의 항목 수가 길이와 맞지 않는다"},
        {"only old encodings",
         [](Tables& t) {
             // A subtable of format 0 with the shortest allowed length, 6. It passes its own
             // check, so the fault comes from the search for a Unicode subtable.
             t["cmap"] = Bytes{}.u16({0, 1, 1, 0, 0, 12, 0, 6, 0});
         },
         cmap + "유니코드 하위 표(형식 4, 12, 13)가 없다"},
        {"head", [](Tables& t) { t["head"].set16(12, 0); }, "head 표가 깨졌다"},
        {"em too small", [](Tables& t) { t["head"].set16(18, 15); }, "unitsPerEm(15)이 16~16384 밖이다"},
        {"smallest em", [](Tables& t) { t["head"].set16(18, 16); }, ""},
        {"largest em", [](Tables& t) { t["head"].set16(18, 16384); }, ""},
        {"em too large", [](Tables& t) { t["head"].set16(18, 16385); },
         "unitsPerEm(16385)이 16~16384 밖이다"},
        {"no glyphs", [](Tables& t) { t["maxp"].data.resize(5); }, "maxp 표의 글리프 수가 0이다"},
        {"more widths than glyphs", [](Tables& t) { t["hhea"].set16(34, 5); },
         "hhea 표의 폭 개수(5)가 글리프 수(4)와 맞지 않는다"},
        {"short hmtx", [](Tables& t) { t["hmtx"].data.pop_back(); }, "hmtx 표가 글리프 수보다 짧다"},
        {"short loca", [](Tables& t) { t["loca"].data.pop_back(); }, "loca 표가 글리프 수보다 짧다"},
        {"no glyf", [](Tables& t) { t.erase("glyf"); }, "필수 표 'glyf'가 없다"},
        {"no outlines", [](Tables& t) { t.erase("loca"); },
         "글리프 모양을 담은 표(glyf, CFF, CFF2, CBDT, sbix)가 없다"},
        {"CFF", [](Tables& t) { t.erase("loca"), t["CFF "]; }, ""},
        {"pictures without places", [](Tables& t) { t.erase("loca"), t["CBDT"]; },
         "글리프 모양을 담은 표(glyf, CFF, CFF2, CBDT, sbix)가 없다"},
    };
    for (const auto& c : cases) {
        // Built anew for each case, so that no change reaches the next one.
        Tables tables = testing::font_tables();
        c.change(tables);
        EXPECT_EQ(fault(testing::font_bytes(tables)),
                  c.message.empty() ? "" : "글꼴을 읽을 수 없다: 0번 글꼴: " + c.message)
            << c.what;
    }
}

// The two messages tell apart how far the check got: either no usable number of faces was found,
// or face 0 was tried and its tables could not be read within the file.
TEST(FontCheck, RefusesFilesThatAreCutOrPointOutside) {
    const std::string no_font =
        "글꼴을 읽을 수 없다: 글꼴 파일로 읽을 수 없다(ttf, otf, ttc 가 아니거나 깨졌다)";
    const std::string outside =
        "글꼴을 읽을 수 없다: 0번 글꼴: 표 목록을 읽을 수 없거나 표가 파일 밖을 가리킨다";
    const std::vector<uint8_t> whole = *testing::font_bytes(testing::font_tables());
    const auto cut = [&](size_t size) {
        return std::make_shared<const std::vector<uint8_t>>(whole.begin(), whole.begin() + ptrdiff_t(size));
    };
    EXPECT_EQ(fault(cut(0)), no_font);
    EXPECT_EQ(fault(cut(100)), outside);
    // Four bytes less at the end are enough for a table to reach beyond the file.
    EXPECT_EQ(fault(cut(whole.size() - 4)), outside);
    const std::string png = "\x89PNG\r\n\x1a\n0000IHDR";
    EXPECT_EQ(fault(std::make_shared<const std::vector<uint8_t>>(png.begin(), png.end())), no_font);
    // Claims to be a collection of four billion faces.
    EXPECT_EQ(fault(std::make_shared<const std::vector<uint8_t>>(
                  Bytes{}.text("ttcf").u32({0x10000, UINT32_MAX, 0, 0}).data)),
              no_font);
}

// The first face is sound and the second lacks hmtx, so the number 1 in the message shows that the
// check went on after face 0.
TEST(FontCheck, ChecksEveryFaceOfACollection) {
    Tables second = testing::font_tables();
    second.erase("hmtx");
    Bytes file;
    // The header takes 20 bytes: tag, version, count and two offsets. The first face follows
    // directly at 20, and the second offset is left 0 until its place is known.
    file.text("ttcf").u32({0x10000, 2, 20, 0});
    testing::append_face(file, testing::font_tables());
    const size_t at = file.data.size();
    // Writes the low half of the second offset, which occupies bytes 16 to 19. This suffices as
    // long as the first face ends below 65536.
    file.set16(18, int(at));
    testing::append_face(file, second);
    EXPECT_EQ(fault(std::make_shared<const std::vector<uint8_t>>(file.data)),
              "글꼴을 읽을 수 없다: 1번 글꼴: 필수 표 'hmtx'가 없다");
}

TEST(FontCheck, ReadsMeasuresInFontSizes) {
    Tables tables = testing::font_tables({.ascent = 900, .descent = 300, .line_gap = -5});
    // The metrics are copied, because the list of faces is gone at the end of the statement.
    const FontMetrics plain = check_font_faces(*testing::font_bytes(tables))->front().metrics;
    EXPECT_EQ(plain.ascent, 0.9);
    EXPECT_EQ(plain.descent, 0.3);
    // A negative line gap is raised to 0.
    EXPECT_EQ(plain.line_gap, 0);
    EXPECT_EQ(plain.underline_position, -0.1);
    EXPECT_EQ(plain.strikeout_position, 0.25);
    EXPECT_EQ(plain.x_height, std::nullopt);

    // Eight bytes of filling put the position at byte 8 and the thickness at byte 10, where
    // read_underline expects them.
    tables["post"].u32({0, 0}).u16({-120, 60});
    // The values stand at twice their index: the version 2 at byte 0, the subscript size 400 at
    // byte 12 and its offset 100 at byte 16, the superscript size 3000 at byte 20. Filling up to
    // byte 86 then puts the x-height and the cap height at 86 and 88.
    Bytes& os2 = tables["OS/2"].u16({2, 0, 0, 0, 0, 0, 400, 0, 100, 0, 3000, 0, 350, 80, 300});
    os2.data.resize(86);
    os2.u16({500, 700});
    // The feature list starts at byte 10 with a count of 3. smcp is listed twice and before liga,
    // so the result shows both the sorting and the removal of duplicates.
    tables["GSUB"].u32({0x10000}).u16({0, 10, 0, 3}).text("smcp").u16({0}).text("liga").u16({0});
    tables["GSUB"].text("smcp").u16({0});
    const FontMetrics full = check_font_faces(*testing::font_bytes(tables))->front().metrics;
    EXPECT_EQ(full.underline_position, -0.12);
    EXPECT_EQ(full.underline_thickness, 0.06);
    EXPECT_EQ(full.subscript_size, 0.4);
    EXPECT_EQ(full.subscript_offset, 0.1);
    EXPECT_EQ(full.superscript_size, 0.65);  // a superscript of three times the size makes no sense
    EXPECT_EQ(full.superscript_offset, 0.35);
    EXPECT_EQ(full.strikeout_thickness, 0.08);
    EXPECT_DOUBLE_EQ(full.strikeout_position, 0.34);
    EXPECT_EQ(full.x_height, 0.5);
    EXPECT_EQ(full.cap_height, 0.7);
    EXPECT_THAT(full.features, ::testing::ElementsAre(font_tag("liga"), font_tag("smcp")));
}

}  // namespace
}  // namespace stage
