// How alike texts are to a question by how they are written.
#pragma once

#include "video_chat/index/indexed_videos.h"

namespace app {

struct WeighedLetters {
    LetterGroups letters = {};         // of the question, each once, word by word
    std::vector<uint16_t> words = {};  // the word of each
    std::vector<float> weights = {};   // of each: the fewer texts have them, the more they say of a text
    std::vector<bool> are_rare = {};   // each
    std::vector<uint16_t> least = {};  // of each word: a text with fewer letters of it hasn't got it
    float usual_size = 1;              // of a text; a longer one has more of everything
};
WeighedLetters weigh_letters(const std::vector<VideoGroup>& groups, std::string_view question);

// By the texts' places. 0 for those that have nothing to do with it.
std::vector<float> compare_texts(const WeighedLetters& question, const LetterIndex& texts);

}  // namespace app
