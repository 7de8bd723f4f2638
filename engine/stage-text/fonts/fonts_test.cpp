/*
 * Tests the registry from outside: the order of faces, repeated files, refused files, collections
 * and fallback families. Small generated fonts serve for most cases, a real collection for the
 * order within a file.
 */
#include "stage-text/fonts/fonts.h"

#include <gmock/gmock.h>

#include "stage-text/testing.h"

namespace stage {
namespace {

using ::testing::ElementsAre;

std::vector<std::string> families(const std::vector<FontFaceInfo>& faces) {
    std::vector<std::string> names;
    for (const FontFaceInfo& face : faces) names.push_back(face.family);
    return names;
}

TEST(Fonts, OrdersFacesByFamilyAndTakesAFileOnce) {
    FontRegistry fonts = testing::test_fonts({{.family = "B"}, {.family = "A"}});
    EXPECT_THAT(families(fonts.faces()), ElementsAre("A", "B"));
    // The same font is built again, so its bytes are equal but need not be the same object. The
    // face is returned without a second entry in the registry.
    const auto again = register_font_data(fonts, testing::font_bytes(testing::font_tables({.family = "B"})));
    ASSERT_TRUE(again);
    EXPECT_THAT(families(*again), ElementsAre("B"));
    EXPECT_EQ(fonts.faces().size(), 2);
    EXPECT_TRUE(is_font_family_registered(fonts, "A"));
    EXPECT_FALSE(is_font_family_registered(fonts, "a"));
}

TEST(Fonts, ARefusedFileLeavesNothing) {
    const auto refuse = [](testing::Tables tables) {
        FontRegistry fonts;
        const auto faces = register_font_data(fonts, testing::font_bytes(tables));
        EXPECT_TRUE(fonts.faces().empty());
        return faces ? "" : fmt_text_error(faces.error());
    };
    testing::Tables tables = testing::font_tables();
    tables.erase("name");
    EXPECT_EQ(refuse(tables), "글꼴을 읽을 수 없다: 0번 글꼴에 가족 이름이 없다");
    tables = testing::font_tables();
    auto& cmap = tables["cmap"].data;
    // The groups begin at byte 28, after 12 bytes of cmap header and 16 of subtable header. The
    // sizes stay right, so check_font_faces accepts the table and has_character_map has to find
    // the fault.
    std::fill(cmap.begin() + 28, cmap.end(), 0);  // every group becomes the same character, without a glyph
    EXPECT_EQ(refuse(tables), "글꼴을 읽을 수 없다: 'Test' 0번 글꼴의 글자 표(cmap)를 읽을 수 없다");
}

TEST(Fonts, ReadsCollections) {
    FontRegistry fonts;
    const auto faces = register_font_data(fonts, testing::noto(testing::korean_font));
    ASSERT_TRUE(faces);
    ASSERT_EQ(faces->size(), 10);
    EXPECT_EQ((*faces)[1].family, "Noto Sans CJK KR");
    // Checks the returned list, which follows the file, unlike faces(), which is sorted by family.
    for (uint32_t i = 0; i < 10; ++i) EXPECT_EQ((*faces)[i].font.index, i);
}

TEST(Fonts, FallsBackOnlyOnWhatIsRegistered) {
    FontRegistry fonts = testing::test_fonts();
    EXPECT_TRUE(set_fallback_families(fonts, {"Test"}));
    // One unknown family is enough to refuse the list, and the error names it.
    const auto refused = set_fallback_families(fonts, {"Test", "Inter"});
    ASSERT_FALSE(refused);
    EXPECT_EQ(fmt_text_error(refused.error()), "등록하지 않은 글꼴 가족이다: Inter");
}

}  // namespace
}  // namespace stage
