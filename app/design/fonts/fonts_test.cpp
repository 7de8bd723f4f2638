// Tests finding the fonts of the machine, telling them apart, and extracting them from their files.
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <woff2/encode.h>

#include <algorithm>
#include <fstream>

#include "base/files.h"
#include "base/sha256.h"
#include "design/fonts/font_bytes.h"
#include "design/fonts/page_fonts.h"
#include "files/test_folder.h"
#include "stage-paint/font_file.h"

namespace app {
namespace {

using namespace stage;
using testing::Contains;
using testing::Field;
namespace fs = std::filesystem;

// Tests that read this file need the Noto CJK fonts installed on the machine.
const std::string collection = "/usr/share/fonts/opentype/noto/NotoSansCJK-Regular.ttc";
const std::string variable =
    STAGE_SOURCE_DIR "/node_modules/pretendard/dist/public/variable/PretendardVariable.ttf";

uint32_t faces_in(std::string_view font) {
    return font_face_count({reinterpret_cast<const uint8_t*>(font.data()), font.size()});
}

TEST(FontCatalog, TellsFacesApart) {
    // The last two paths, a text file and a missing font, must not keep the other faces from being
    // listed.
    const FontCatalog catalog = build_font_catalog({collection, variable, "/etc/passwd", "/nowhere.ttf"});
    const auto korean = std::ranges::find(catalog.entries, "Noto Sans CJK KR", &FontCatalogEntry::family);
    ASSERT_NE(korean, catalog.entries.end());
    EXPECT_EQ(korean->style, "Regular");
    // The ID is the first 16 hex digits of a hash of the path and the face number. The zero byte
    // keeps the two apart: otherwise face 12 of "a" and face 2 of "a1" would get the same ID.
    EXPECT_EQ(korean->id,
              digest_hex(sha256(collection + '\0' + std::to_string(korean->index))).substr(0, 16));
    EXPECT_EQ(find_catalog_font(catalog, korean->id), &*korean);
    EXPECT_EQ(find_catalog_font(catalog, collection)->path, collection);

    const FontCatalogEntry* pretendard = find_catalog_font(catalog, variable);
    ASSERT_TRUE(pretendard);
    EXPECT_EQ(pretendard->family, "Pretendard Variable");
    ASSERT_EQ(pretendard->axes.size(), 1);
    EXPECT_EQ(pretendard->axes[0].tag, "wght");
    EXPECT_LT(pretendard->axes[0].min, 100);
    EXPECT_GE(pretendard->instances.size(), 9);
}

class FontFiles : public InFolder {};

TEST_F(FontFiles, AreFoundInFoldersButNotForever) {
    fs::create_directories(folder / "1/2/3/4/5");
    // The files are empty, so the search goes by name. It ignores case, skips web fonts and a bare
    // ".ttf", and goes four folders deep but not five.
    for (const char* file : {"a.TTF", "b.woff", ".ttf", "1/2/3/4/c.otf", "1/2/3/4/5/d.ttc"})
        std::ofstream(folder / file);
    // Following this link would add the machine's own fonts to the result.
    fs::create_directory_symlink("/usr/share/fonts", folder / "link");
    std::vector<fs::path> files;
    find_font_files(folder, files);
    EXPECT_THAT(files, testing::UnorderedElementsAre(folder / "a.TTF", folder / "1/2/3/4/c.otf"));
}

TEST(FontBytes, HoldOneFaceOfACollection) {
    const std::string file = *read_file(collection);
    ASSERT_GT(faces_in(file), 1);
    const auto face = extract_collection_face(file, 1);
    ASSERT_TRUE(face);
    EXPECT_EQ(faces_in(*face), 1);
    EXPECT_LT(face->size(), file.size());
    EXPECT_FALSE(extract_collection_face(file, 1000));
    // Tables that lie beyond the end of a cut file must make it fail, not come out short.
    EXPECT_FALSE(extract_collection_face(std::string_view(file).substr(0, 100'000), 0));
    EXPECT_EQ(extract_collection_face("abcd", 0), "abcd");
}

TEST_F(FontFiles, AreUnpacked) {
    const std::string font = *read_file(variable);
    // Has room for the largest possible result; the encoder then sets `size` to what it used, and
    // the rest is cut off.
    std::string packed(
        woff2::MaxWOFF2CompressedSize(reinterpret_cast<const uint8_t*>(font.data()), font.size()), 0);
    size_t size = packed.size();
    woff2::WOFF2Params quick;
    quick.brotli_quality = 1;
    ASSERT_TRUE(woff2::ConvertTTFToWOFF2(reinterpret_cast<const uint8_t*>(font.data()), font.size(),
                                         reinterpret_cast<uint8_t*>(packed.data()), &size, quick));
    packed.resize(size);
    const auto unpacked = to_sfnt(packed);
    ASSERT_TRUE(unpacked);
    EXPECT_TRUE(unpacked->starts_with(std::string_view("\0\1\0\0", 4)));

    const std::string emoji = STAGE_SOURCE_DIR
        "/node_modules/@fontsource/noto-color-emoji/files/noto-color-emoji-emoji-400-normal.woff";
    const auto first = to_sfnt(*read_file(emoji));
    ASSERT_TRUE(first);
    // The temporary stream closes at the end of this statement, so the file is complete before it
    // is read.
    std::ofstream(folder / "first.ttf") << *first;
    const auto faces = read_font_file_faces(folder / "first.ttf");
    ASSERT_EQ(faces.size(), 1);
    EXPECT_EQ(faces[0].family, "Noto Color Emoji");
    EXPECT_TRUE(faces[0].color);

    // Half a file still has the right first bytes, so this one fails while unpacking; the PNG
    // below is refused by its first bytes.
    EXPECT_EQ(to_sfnt(packed.substr(0, size / 2)).error().code, "invalid_font");
    EXPECT_EQ(to_sfnt("\x89PNG").error().message, "글꼴 파일(ttf · otf · ttc · woff · woff2)이 아닙니다.");
}

TEST(FontCatalog, NamesEachFamilyOnce) {
    FontCatalog catalog;
    for (const char* family : {"_b", "a", "a", "B", "Zeta", "b", "가"}) {
        catalog.entries.emplace_back().family = family;
    }
    // Equal names merge, but "B" and "b" stay apart. Letters sort without regard to case, with
    // "_b" after the Latin ones.
    EXPECT_THAT(font_families(catalog), testing::ElementsAre("a", "B", "b", "Zeta", "_b", "가"));
}

TEST(PageFonts, AreCutDownToALetter) {
    const std::string whole = *read_file(variable);
    const auto cut = cut_font(whole, "가");
    ASSERT_TRUE(cut);
    EXPECT_LT(cut->size(), whole.size() / 100);
    EXPECT_EQ(faces_in(*cut), 1);
}

TEST(PageFonts, ComeWholeAndOnlyFromTheirFolders) {
    // In turn: four parts below the folder, a hidden name, an ending that isn't allowed, an
    // unknown folder, another wrong ending, and two paths with no ending.
    for (const char* path : {"google-fonts/a/b/c/d.woff2", "google-fonts/.x.woff2", "google-fonts/x.ttc",
                             "fonts/x.ttf", "design-fonts/../index.html", "design-fonts", "design-fonts/"}) {
        EXPECT_EQ(load_bundled_font(path).error().code, "bad_args") << path;
    }
    EXPECT_EQ(load_bundled_font("design-fonts/Missing.ttf").error().code, "not_found");
    const std::string piece =
        "studio-fonts/pretendard/woff2-dynamic-subset/PretendardVariable.subset.0.woff2";
    // The path itself is allowed, with three parts below its folder. The refusal comes from
    // unpack_page_font, which doesn't take pieces.
    EXPECT_EQ(load_font({std::nullopt, piece}).error().code, "invalid_font");
    EXPECT_EQ(load_font({}).error().code, "bad_args");
    EXPECT_EQ(load_font({"a", "b"}).error().code, "bad_args");
}

}  // namespace
}  // namespace app
