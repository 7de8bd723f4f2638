/*
 * Chooses what the user could ask next. Questions that the model wrote are scrubbed and come
 * first. Stored questions of the two nearest notes follow if they weren't asked or suggested
 * before and if their vectors are close enough to the answer's. If no vectors can be made, the
 * written ones still stand.
 */
#include "video_chat/question/suggestions.h"

#include <algorithm>

#include "base/text/unicode.h"
#include "video_chat/reply/markers.h"
#include "video_tools/python/text_vectors.h"

namespace app {

using namespace stage;

namespace {

// Written and stored suggestions have separate limits, so at most 2 + 2 = 4 are returned. The
// candidates limit how many texts are embedded.
constexpr size_t most_written = 2, most_stored = 2, most_candidates = 12;

// Turns "두부는 언제 넣어요?" into "두부는언제넣어요", so spacing, case and closing marks don't make two questions
// differ. Whole characters are copied by their byte range, which keeps multi-byte ones intact.
std::string normalize_for_compare(std::string_view text) {
    std::string kept;
    const std::string lower = lower_case(text);
    for (size_t at = 0; at < lower.size();) {
        const size_t start = at;
        const char32_t c = next_char(lower, at);
        if (!is_white_space(c) && !std::u32string_view(U"?？.!,").contains(c))
            kept += std::string_view(lower).substr(start, at - start);
    }
    return kept;
}

// Recognises questions that were asked or suggested before, also if only their beginnings are similar.
class SeenQuestions {
  public:
    void add(std::string_view text) {
        std::string key = normalize_for_compare(text);
        // An empty key is contained in every text, so storing one would make all later questions
        // look seen.
        if (!key.empty()) keys_.push_back(std::move(key));
    }
    bool says_new(std::string_view text) const {
        const std::string key = normalize_for_compare(text);
        return !key.empty() && std::ranges::none_of(keys_, [&](const std::string& seen) {
            // Containment counts both ways: after "두부", the question "두부는 언제 넣어요?" isn't new.
            // Equal first 12 characters catch questions that differ just in their endings. An
            // empty text is never new.
            return seen.contains(key) || key.contains(seen) ||
                   truncate_chars(seen, 12) == truncate_chars(key, 12);
        });
    }

  private:
    std::vector<std::string> keys_;
};

std::vector<NoteQuestion> suggestion_candidates(const HiddenNameFilter& hidden_names,
                                                const KnowledgeNote& note) {
    std::vector<NoteQuestion> candidates;
    for (const NoteQuestion& question : note.questions) {
        // Scrubbed and trimmed before it is measured, so the limits of 6 and 60 apply to the text
        // that would be shown.
        const std::string scrubbed = scrub_hidden_names(hidden_names, question.q);
        const std::string text(trim_white_space(scrubbed));
        const size_t length = count_chars(text);
        if (6 <= length && length <= 60 && !carries_broadcast_words(text))
            candidates.push_back({text, question.likes});
    }
    // Puts the most liked first, which matters when the limit on candidates is reached. Questions
    // with equal likes keep the note's order.
    std::ranges::stable_sort(candidates, std::greater(), &NoteQuestion::likes);
    return candidates;
}

void add_near_questions(std::vector<std::string>& suggestions, std::string_view answer,
                        const std::vector<std::string>& candidates) {
    constexpr float least_score = 0.5f;
    if (candidates.empty()) return;
    // The answer is text 0 and the candidates follow. Skipping the first vector below makes
    // near.index fit candidates directly, so the order must be kept.
    std::vector<std::string> texts = {std::string(truncate_chars(answer, 1200))};
    texts.insert(texts.end(), candidates.begin(), candidates.end());
    const auto vectors = embed_texts(texts);
    if (!vectors || vectors->size() < 2) return;
    const std::span questions = std::span(*vectors).subspan(1);
    for (const RankedVector& near : rank_by_dot_product(vectors->front(), questions, most_stored)) {
        // With scores of 0.8 and 0.4, just the first question is added: the ranking limits the
        // number, this line the distance.
        if (near.score >= least_score) suggestions.push_back(candidates[near.index]);
    }
}

}  // namespace

std::vector<std::string> choose_suggestions(const ChatQuestion& question,
                                            std::span<const KnowledgeNote> nearest, std::string_view answer,
                                            const std::vector<std::string>& written) {
    std::vector<std::string> suggestions;
    for (const std::string& line : written) {
        std::string text = scrub_hidden_names(question.hidden_names, line);
        if (!is_all_white_space(text) && suggestions.size() < most_written)
            suggestions.push_back(std::move(text));
    }
    SeenQuestions seen;
    seen.add(question.text);
    for (const ChatHistoryEntry& message : latest_messages(question.history)) {
        if (message.role == "user") seen.add(message.text);
    }
    // Written suggestions are recorded without being tested themselves, so they aren't dropped,
    // but stored questions that resemble them are.
    for (const std::string& suggestion : suggestions) seen.add(suggestion);
    std::vector<std::string> candidates;
    for (size_t i = 0; i < std::min<size_t>(nearest.size(), 2); ++i) {
        for (NoteQuestion& stored : suggestion_candidates(question.hidden_names, nearest[i])) {
            if (candidates.size() == most_candidates || !seen.says_new(stored.q)) continue;
            // Recorded before the text is moved away, so that the second note can't offer the same
            // question again.
            seen.add(stored.q);
            candidates.push_back(std::move(stored.q));
        }
    }
    add_near_questions(suggestions, answer, candidates);
    return suggestions;
}

}  // namespace app
