/*
 * Gives each paragraph its list marker, its indent and the span of its first character, before
 * anything is shaped. One pass in text order keeps a counter for each list level, so a number
 * depends on the paragraphs before it.
 */
#include <algorithm>
#include <array>

#include "stage-text/figma/box.h"

namespace stage {
namespace {

std::string letter_number(uint32_t number) {
    std::string text;
    // There is no digit for zero, hence the - 1: 27 gives an "a", leaves 26 / 26 = 1 and gives
    // another, so "aa".
    for (; number > 0; number = (number - 1) / 26) text.insert(text.begin(), char('a' + (number - 1) % 26));
    return text;
}

std::string roman_number(uint32_t number) {
    constexpr std::pair<uint32_t, std::string_view> digits[] = {
        {1000, "m"}, {900, "cm"}, {500, "d"}, {400, "cd"}, {100, "c"}, {90, "xc"}, {50, "l"},
        {40, "xl"},  {10, "x"},   {9, "ix"},  {5, "v"},    {4, "iv"},  {1, "i"}};
    std::string text;
    // Takes the largest value that fits as often as it does: 28 is x, x, v, i, i, i.
    for (const auto& [value, digit] : digits)
        for (; number >= value; number -= value) text += digit;
    return text;
}

std::string item_number(uint32_t number, uint8_t level) {
    switch (level) {
        case 2:
        case 5:
            return letter_number(number) + ".";
        case 3:
            return roman_number(number) + ".";
        default:
            return std::to_string(number) + ".";
    }
}

}  // namespace

std::vector<FigmaParagraph> number_paragraphs(const TextSource& source, const TextComposeContext& context) {
    constexpr double level_indent = 1.5;  // in font sizes
    std::vector<FigmaParagraph> paragraphs(context.paragraphs.size());
    std::array<uint32_t, 6> counters{};
    for (size_t i = 0; i < paragraphs.size(); ++i) {
        const ParagraphStyle& style = paragraph_style(source, i);
        FigmaParagraph& paragraph = paragraphs[i];
        paragraph.span = context.paragraph_span(context.paragraphs[i]);
        // Keeps the level within the six counters.
        uint8_t level = std::min<uint8_t>(style.level, 5);
        if (style.list == TextList::None) {
            counters.fill(0);
            paragraph.first_indent = style.first_line_indent;
        } else {
            level = std::max<uint8_t>(level, 1);
            // Deeper levels start over once an item of a higher level appears.
            std::fill(counters.begin() + level + 1, counters.end(), 0);
            paragraph.ordered = style.list == TextList::Ordered;
            // A bullet resets the numbers of its own level.
            counters[level] = paragraph.ordered ? counters[level] + 1 : 0;
            paragraph.marker = paragraph.ordered ? item_number(counters[level], level) : "•";
        }
        // The level also indents paragraphs outside of lists, where it may be 0.
        paragraph.start = style.start_indent + level_indent * source.spans[paragraph.span].size * level;
    }
    return paragraphs;
}

}  // namespace stage
