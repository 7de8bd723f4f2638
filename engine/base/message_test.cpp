/*
 * Checks filled patterns and quoted texts against tables of expected results, with Korean text,
 * braces that aren't gaps and invalid UTF-8 among them.
 */
#include "base/message.h"

#include <gtest/gtest.h>

namespace stage {
namespace {

TEST(Message, FillsEachGapOnceFromTheLeft) {
    struct {
        std::string got, wanted;
    } cases[] = {
        {fill("{}: {}은(는) 범위 {}~{}를 벗어난다", "opacity", 1.5, 0, 1e9),
         "opacity: 1.5은(는) 범위 0~1000000000를 벗어난다"},
        {fill("{} {}", "{}", "b"), "{} b"},
        {fill(R"({"text"}: {})", "x"), R"({"text"}: x)"},
        {fill("{} {}", 7), "7 {}"},
    };
    for (const auto& c : cases) EXPECT_EQ(c.got, c.wanted);
}

// The text with control characters states its length of 8 bytes, since its zero byte would
// otherwise end it: five single bytes and three for U+200B.
TEST(Message, QuotesWhatCannotBeSeen) {
    struct {
        std::string text, wanted;
    } cases[] = {
        {"가 b", R"("가 b")"},
        {"a\"b\\c", R"("a\"b\\c")"},
        {std::string("\n\r\t\0\x7f\u200b", 8), R"("\n\r\t\0\u{7f}\u{200b}")"},
        {"e\u0301", R"("e\u{301}")"},
        {"\xff", "\"\uFFFD\""},
    };
    for (const auto& c : cases) EXPECT_EQ(quoted(c.text), c.wanted);
}

}  // namespace
}  // namespace stage
