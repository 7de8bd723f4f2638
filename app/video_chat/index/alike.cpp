#include "video_chat/index/alike.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <unordered_set>

#include "base/parallel.h"
#include "base/text/unicode.h"

namespace app {

using namespace stage;

namespace {

constexpr size_t most_question_chars = 1000;  // for long pasted texts; the rest would only cost time

// A text matches a question if it has one of its words, perhaps misspelt. That means more than a third of the
// word's letter groups, some of them rare. Letter groups from three words are enough too; anything less is
// chance.
constexpr uint32_t part_of_word = 3;
constexpr uint8_t enough_words = 3;

// Letter groups of everyday words occur in more texts. The limit grows with the library, since more texts
// then share a name.
bool are_rare_letters(uint64_t having, uint64_t texts) {
    return having <= 20 + texts / 200;
}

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
    // How many texts have each letter group of the question. A title counts as one text, since a video's
    // subject wouldn't be rare otherwise.
    std::vector<uint32_t> having = {};
    uint64_t texts = 0, size = 0;  // `size` is the total of all texts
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
    group.letters->each_shared(question, [&](size_t i, size_t begin, size_t end) {
        if (begin < end) counts.having[i] += is_there[begin];
    });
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
    weighed.least.resize(weighed.words.empty() ? 0 : weighed.words.back() + 1);
    for (size_t i = 0; i < all.having.size(); ++i) {
        const uint32_t having = all.having[i];
        weighed.weights.push_back(std::log(1 + (float(all.texts - having) + 0.5f) / (float(having) + 0.5f)));
        weighed.are_rare.push_back(are_rare_letters(having, all.texts));
        ++weighed.least[weighed.words[i]];
    }
    const float total = std::accumulate(weighed.weights.begin(), weighed.weights.end(), 0.0f);
    for (float& weight : weighed.weights) weight /= total;
    for (uint16_t& letters : weighed.least) letters = uint16_t(std::max(2u, letters / part_of_word + 1));
    if (all.size) weighed.usual_size = float(all.size) / float(all.texts);
    return weighed;
}

std::vector<float> compare_texts(const WeighedLetters& question, const LetterIndex& texts) {
    struct Shared {         // kept small, because most of the time is spent waiting for memory
        float weight = 0;   // of all letter groups that the text shares with the question
        uint16_t word = 0;  // the last word with a shared letter group
        uint16_t letters = 0;
        bool has_rare = false;
        uint8_t words = 0;  // how many words share letter groups; a complete word counts as enough
    };
    std::vector<Shared> shared(texts.texts());
    texts.each_shared(question.letters, [&](size_t i, size_t begin, size_t end) {
        const uint16_t word = question.words[i];
        for (size_t text = begin; text < end; ++text) {
            Shared& own = shared[text];
            own.weight += question.weights[i];
            if (own.words >= enough_words) continue;
            if (own.words == 0 || own.word != word)
                own = {own.weight, word, 0, false, uint8_t(own.words + 1)};
            own.has_rare |= question.are_rare[i];
            if (++own.letters >= question.least[word] && own.has_rare) own.words = enough_words;
        }
    });
    std::vector<float> scores;
    scores.reserve(shared.size());
    for (size_t text = 0; text < shared.size(); ++text) {
        const float size = float(texts.size_of(text)) / question.usual_size;
        scores.push_back(shared[text].words < enough_words ? 0 : shared[text].weight / (1 + 1.2f * size));
    }
    return scores;
}

}  // namespace app
