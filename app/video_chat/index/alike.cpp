#include "video_chat/index/alike.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>

#include "base/parallel.h"
#include "base/text/unicode.h"

namespace app {

using namespace stage;

namespace {

constexpr size_t most_question_chars = 1000;  // of what somebody pastes, the rest would only cost time

// A text belongs to a question when it has one of its words, perhaps misspelt, or letters of several; what
// else they share is chance, as with any greeting. It has a word when it shares so many of its letters, as
// rare as those that so many texts have, and so much of all of them.
constexpr uint8_t least_words = 3;
constexpr uint32_t least_letters = 2, most_with_rare_letters = 40;
constexpr float least_of_word = 0.25f;

WeighedLetters letters_of_question(std::string_view question) {
    WeighedLetters known;
    std::vector<uint32_t> ends;
    const LetterGroups letters = letter_groups(truncate_chars(question, most_question_chars), &ends);
    std::unordered_set<uint32_t> seen;
    uint32_t word = 0;
    for (uint32_t at = 0; at < letters.size(); ++at) {
        while (ends[word] <= at) ++word;
        if (!seen.insert(letters[at]).second) continue;
        known.letters.push_back(letters[at]);
        known.words.push_back(uint16_t(word));
    }
    return known;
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
    WeighedLetters weighed = letters_of_question(question);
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
    if (!weighed.words.empty()) weighed.least.resize(weighed.words.back() + 1);
    for (size_t i = 0; i < weighed.words.size(); ++i)
        weighed.least[weighed.words[i]] += weighed.weights[i] * least_of_word;
    for (float& least : weighed.least)
        least = std::max(least, float(least_letters) * weight_of(most_with_rare_letters));
    if (all.size) weighed.usual_size = float(all.size) / float(all.texts);
    return weighed;
}

std::vector<float> compare_texts(const WeighedLetters& question, const LetterIndex& texts) {
    struct Shared {        // small, for most of the time goes into waiting for memory
        float all = 0;     // weights of what a text shares with the question,
        float weight = 0;  // and with its last word that it has letters of
        uint16_t word = 0;
        uint8_t letters = 0;  // of that word
        uint8_t words = 0;    // of which it has letters; one that it has counts as all that it needs
    };
    std::vector<Shared> shared(texts.texts());
    texts.each_shared(question.letters, [&](size_t i, size_t text) {
        Shared& own = shared[text];
        own.all += question.weights[i];
        if (own.words >= least_words) return;
        if (own.words == 0 || own.word != question.words[i])
            own = {own.all, 0, question.words[i], 0, uint8_t(own.words + 1)};
        own.weight += question.weights[i];
        if (++own.letters >= least_letters && own.weight >= question.least[own.word]) own.words = least_words;
    });
    std::vector<float> scores;
    scores.reserve(shared.size());
    for (size_t text = 0; text < shared.size(); ++text) {
        const float size = float(texts.size_of(text)) / question.usual_size;
        scores.push_back(shared[text].words < least_words ? 0 : shared[text].all / (1 + 1.2f * size));
    }
    return scores;
}

}  // namespace app
