// Compares the spelling of texts with that of a question.
#pragma once

#include "video_chat/index/indexed_videos.h"

namespace app {

struct WeighedLetters {
    LetterGroups letters = {};         // the question's letter groups, word by word, without repetitions
    std::vector<uint16_t> words = {};  // the word to which each group belongs
    std::vector<float> weights = {};   // the fewer texts have a group, the more it counts; the total is 1
    std::vector<bool> are_rare = {};   // for each group
    std::vector<uint16_t> least = {};  // for each word; a text that shares fewer groups doesn't contain it
    float usual_size = 1;              // typical size of a text; longer ones share more by chance
};
WeighedLetters weigh_letters(const std::vector<VideoGroup>& groups, std::string_view question);

// Returns a score for each text, in their order: 0 if it has nothing in common with the question, and less
// than 1 if it contains all of it.
std::vector<float> compare_texts(const WeighedLetters& question, const LetterIndex& texts);

}  // namespace app
