// How the words of a text sound, by four letters at a time: people and speech recognition write what they
// hear. Korean syllables count as the letters in them, for the end of a word changes its last syllable. So
// words are alike in spite of endings and wrong spelling.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

namespace app {

// A number for each four letters, evenly spread over all numbers.
using LetterGroups = std::vector<uint32_t>;
// In the text's order, so some come more than once. `words` hears where each word ends; "600km" is one.
LetterGroups letter_groups(std::string_view text, std::vector<uint32_t>* words = nullptr);

}  // namespace app
