// How alike texts are to a question by how they are written.
#pragma once

#include "video_chat/index/indexed_videos.h"

namespace app {

struct WeighedLetters {
    LetterGroups letters = {};        // of the question, each once
    std::vector<float> weights = {};  // of each: the fewer texts have them, the more they say of a text
    float least = 0;                  // what a text must share: less is chance, as with any greeting
    float usual_size = 1;             // of a text; a longer one has more of everything
};
WeighedLetters weigh_letters(const std::vector<VideoGroup>& groups, std::string_view question);

// By the texts' places. Nothing in common is 0.
std::vector<float> compare_texts(const WeighedLetters& question, const LetterIndex& texts);

}  // namespace app
