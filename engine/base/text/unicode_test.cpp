/*
 * Checks UTF-8 validation and repair, trimming, case mapping and the splitting into clusters,
 * mainly with characters of several bytes and with broken input. Expected cluster bounds are byte
 * offsets, not character counts.
 */
#include "base/text/unicode.h"

#include <gtest/gtest.h>

#include "base/text/clusters.h"

namespace stage {
namespace {

TEST(Unicode, TellsUtf8FromOtherBytes) {
    struct {
        std::string_view bytes, repaired;
    } cases[] = {
        {"", ""},
        {"ASCII, and then 한글 with more ASCII", "ASCII, and then 한글 with more ASCII"},
        {"\xf0\x9f\x98\x80", "😀"},
        {"eight by\xff", "eight by\uFFFD"},
        {"\xc0\xaf", "\uFFFD\uFFFD"},            // overlong
        {"\xed\xa0\x80", "\uFFFD\uFFFD\uFFFD"},  // half of a surrogate pair
        {"\xea\xb0", "\uFFFD"},                  // cut short
    };
    for (const auto& c : cases) {
        // A text is valid exactly if repair leaves it unchanged, so the table needs no separate
        // flag.
        EXPECT_EQ(is_utf8(c.bytes), c.bytes == c.repaired) << c.repaired;
        EXPECT_EQ(to_utf8(c.bytes), c.repaired);
    }
    EXPECT_EQ(count_chars("a한😀"), 3u);
}

TEST(Unicode, TrimsAllWhiteSpace) {
    EXPECT_EQ(trim_white_space(" \t\u3000\u00a0가 나\u2029\n"), "가 나");
    // U+200B doesn't have the white space property despite its name, so it stays.
    EXPECT_EQ(trim_white_space_end(" a\u200b \u2003"), " a\u200b");
    EXPECT_EQ(trim_white_space("\xff "), "\xff");
    EXPECT_TRUE(is_all_white_space(""));
    EXPECT_FALSE(is_all_white_space("\n가"));
}

TEST(Unicode, MapsCaseWithoutALanguage) {
    // The last Σ becomes ς because it ends a word; elsewhere it would be σ.
    EXPECT_EQ(lower_case("TITLE.Png ÄΑΣ 가"), "title.png äας 가");
    EXPECT_EQ(upper_case("straße i"), "STRASSE I");
    // Each of the 20 letters grows from two bytes to three. The result of 60 bytes exceeds the
    // first buffer of 40 + 16, which forces the second round in map_case.
    EXPECT_EQ(upper_case(std::string(40, '\xc3').replace(0, 40, "ŉŉŉŉŉŉŉŉŉŉŉŉŉŉŉŉŉŉŉŉ")).size(), 60u);
    EXPECT_EQ(lower_case(""), "");
}

TEST(Clusters, AreWhatPeopleCallCharacters) {
    struct {
        std::string_view text;
        std::vector<TextCluster> wanted;
    } cases[] = {
        {"", {}},
        {"ab", {{0, 1}, {1, 2}}},
        {"e\u0301x", {{0, 3}, {3, 4}}},
        {"🇰🇷🇰🇷", {{0, 8}, {8, 16}}},
        {"👩‍👩‍👧", {{0, 18}}},
        {"\r\n\n\r", {{0, 2}, {2, 3}, {3, 4}}},
        {"\u1112\u1161\u11ab글", {{0, 9}, {9, 12}}},
        {"a\xff", {{0, 1}, {1, 2}}},
    };
    for (const auto& c : cases) EXPECT_EQ(split_text_clusters(c.text), c.wanted) << c.text;
}

}  // namespace
}  // namespace stage
