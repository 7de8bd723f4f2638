// How a text is written: its words by three letters at a time. Korean syllables count as the letters in them,
// for the end of a word changes its last syllable. So words are alike in spite of endings and slips of the
// pen.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

namespace app {

// A number for each three letters, in ascending order, each once.
using LetterGroups = std::vector<uint32_t>;
LetterGroups letter_groups(std::string_view text);

}  // namespace app
