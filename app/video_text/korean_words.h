// Knows everyday Korean words, and what can be attached to them in a sentence.
#pragma once

#include <optional>
#include <string_view>

namespace app {

// Accepts words as dictionaries list them, and the library's own categories. If the desktop's spelling
// dictionary isn't installed, only the latter are known.
bool is_korean_word(std::string_view word);

constexpr bool is_hangul(char32_t c) {
    return c >= U'가' && c <= U'힣';
}
// A noun that forms compounds. Most single syllables are words too, but they are usually parts of others.
bool is_joined_noun(std::string_view syllables);
// Return the syllables at the end or the start of a text, up to the next other character.
std::string_view last_syllables(std::string_view text);
std::string_view first_syllables(std::string_view text);

// `rest` is the text from the end of the noun to the end of the word. Returns how many of its bytes belong to
// the noun: all of them if they are particles ("에서는"), none if another noun follows ("가방은"). Returns
// nothing if everything together is a different word: "미" isn't part of "미나리".
std::optional<size_t> noun_ending(std::string_view noun, std::string_view rest);

}  // namespace app
