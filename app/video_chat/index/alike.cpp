#include "video_chat/index/alike.h"

#include <algorithm>
#include <cmath>

#include "base/parallel.h"
#include "base/text/unicode.h"

namespace app {

using namespace stage;

namespace {

constexpr size_t most_question_chars = 1000;  // of what somebody pastes, the rest would only cost time

// Letters of which a single one still tells that a text belongs to the question. Those of a greeting are in
// far more; where a library is small, all of it may belong.
constexpr uint32_t most_with_rare_letters = 20;

LetterGroups letters_of_question(std::string_view question) {
    LetterGroups letters = letter_groups(truncate_chars(question, most_question_chars));
    std::ranges::sort(letters);
    letters.erase(std::ranges::unique(letters).begin(), letters.end());
    return letters;
}

struct LetterCounts {
    std::vector<uint32_t> having = {};  // texts, for each letters of the question
    uint64_t texts = 0, size = 0;       // the latter is that of all texts together
};

LetterCounts count_letters(const VideoGroup& group, const LetterGroups& question) {
    LetterCounts counts = {std::vector<uint32_t>(question.size())};
    std::vector<uint8_t> is_there(group.letters->texts());
    for (const auto& video : group.videos) {
        counts.texts += video->chunks.size();
        for (size_t i = 0; i < video->chunks.size(); ++i) {
            is_there[video->first_text + i] = true;
            counts.size += group.letters->size_of(video->first_text + i);
        }
    }
    group.letters->each_shared(question, [&](size_t i, size_t text) { counts.having[i] += is_there[text]; });
    return counts;
}

}  // namespace

WeighedLetters weigh_letters(const std::vector<VideoGroup>& groups, std::string_view question) {
    WeighedLetters weighed = {.letters = letters_of_question(question)};
    const auto counts = parallel_map<LetterCounts>(
        groups.size(), [&](size_t at) { return count_letters(groups[at], weighed.letters); });
    LetterCounts all = {std::vector<uint32_t>(weighed.letters.size())};
    for (const LetterCounts& of_group : counts) {
        all.texts += of_group.texts;
        all.size += of_group.size;
        for (size_t i = 0; i < all.having.size(); ++i) all.having[i] += of_group.having[i];
    }
    const auto weight_of = [&](uint32_t having) {
        return std::log(1 + (float(all.texts) - float(having) + 0.5f) / (float(having) + 0.5f));
    };
    for (uint32_t having : all.having) weighed.weights.push_back(weight_of(having));
    weighed.least = weight_of(most_with_rare_letters);
    if (all.size) weighed.usual_size = float(all.size) / float(all.texts);
    return weighed;
}

std::vector<float> compare_texts(const WeighedLetters& question, const LetterIndex& texts) {
    std::vector<float> scores(texts.texts());
    texts.each_shared(question.letters, [&](size_t i, size_t text) { scores[text] += question.weights[i]; });
    for (size_t text = 0; text < scores.size(); ++text) {
        if (scores[text] < question.least) scores[text] = 0;
        scores[text] /= 1 + 1.2f * float(texts.size_of(text)) / question.usual_size;
    }
    return scores;
}

}  // namespace app
