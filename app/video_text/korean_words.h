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
// Return the syllables at the end or the start of a text, up to the next other character.
std::string_view last_syllables(std::string_view text);
std::string_view first_syllables(std::string_view text);

// `rest` is the text from the end of the noun to the end of the word. It must consist of particles, such as
// "에서는", and not form another word with the noun: "미" isn't part of "미나리".
bool is_noun_with_particles(std::string_view noun, std::string_view rest);

}  // namespace app
