// Describes the sound of a text's words by groups of four letters, since people and speech recognisers write
// what they hear. Korean syllables are split into letters, because endings change a word's last syllable.
// Words therefore match in spite of endings and spelling mistakes.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

namespace app {

// A number for each group. They are evenly distributed.
using LetterGroups = std::vector<uint32_t>;
// In the order of the text, with repetitions. `words` gets the end of each word; "600km" is a single one.
LetterGroups letter_groups(std::string_view text, std::vector<uint32_t>* words = nullptr);

}  // namespace app
