// Korean words that everybody uses, and how they stand in a sentence.
#pragma once

#include <optional>
#include <string_view>

namespace app {

// In the form that dictionaries have, or one of the library's own categories. Without the desktop's spelling
// dictionary only the latter are known.
bool is_korean_word(std::string_view word);

constexpr bool is_hangul(char32_t c) {
    return c >= U'가' && c <= U'힣';
}
// One that others are joined to. Most single syllables are words too, but rather parts of others.
bool is_joined_noun(std::string_view syllables);
// The syllables at the end or at the beginning of a text, up to the next other character.
std::string_view last_syllables(std::string_view text);
std::string_view first_syllables(std::string_view text);

// How many bytes of `rest` belong to the noun in front of it, when `rest` is what follows that up to the
// word's end: all its particles ("에서는"), or nothing when another noun is joined to it ("가방은"). None
// when both are one other word: "미" isn't in "미나리".
std::optional<size_t> noun_ending(std::string_view noun, std::string_view rest);

}  // namespace app
