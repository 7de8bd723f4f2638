/*
 * Numbers the units that selectors count, giving each listed character a unit and the total. Units
 * rise along the list, so the last one bounds the rest. Without any visible character, the word
 * and non-space counts are 0, but each space still gets unit 0.
 */
#include <algorithm>

#include "base/text/unicode.h"
#include "stage-text/anim/selector.h"

namespace stage {
namespace {

// Spaces belong to the next character, and those at the end to the last one.
SelectorUnits count_without_spaces(const std::vector<bool>& spaces) {
    SelectorUnits out{std::vector<uint32_t>(spaces.size())};
    out.count = uint32_t(std::ranges::count(spaces, false));
    // Walking backwards lets a space take the number of the character after it. For "a b " the
    // units are 0, 1, 1 and 1, as the limit brings the final space back from 2.
    uint32_t next = out.count;
    for (size_t i = spaces.size(); i-- > 0;) {
        if (!spaces[i]) --next;
        out.units[i] = std::min(next, std::max(out.count, 1u) - 1);
    }
    return out;
}

// Spaces belong to the word before them.
SelectorUnits count_words(const std::vector<bool>& spaces) {
    SelectorUnits out;
    bool in_word = false;
    for (bool space : spaces) {
        if (!space && !in_word) ++out.count;
        in_word = !space;
        // Spaces before the first word share its unit.
        out.units.push_back(std::max(out.count, 1u) - 1);
    }
    return out;
}

}  // namespace

SelectorUnits count_selector_units(const TextComposeContext& context, const TextBlockLayout& block,
                                   std::span<const uint32_t> characters, SelectorUnit unit) {
    SelectorUnits out;
    if (unit == SelectorUnit::Characters || unit == SelectorUnit::Lines) {
        // Lines are counted from that of the first listed character, which may not be the block's
        // first.
        const auto line = [&](uint32_t i) { return block.placements[i].line; };
        for (uint32_t i = 0; i < characters.size(); ++i)
            out.units.push_back(unit == SelectorUnit::Lines ? line(characters[i]) - line(characters[0]) : i);
        out.count = out.units.empty() ? 0 : out.units.back() + 1;
        return out;
    }
    std::vector<bool> spaces;
    for (uint32_t i : characters) spaces.push_back(is_all_white_space(context.cluster_text(i)));
    return unit == SelectorUnit::Words ? count_words(spaces) : count_without_spaces(spaces);
}

}  // namespace stage
