/*
 * Answers a chat question from a server's notes: hidden names are scrubbed from the notes, the
 * topic notes are ranked by their vectors against the question's, and the best go into a prompt.
 * The choice is made once and serves both the prompt and the suggestions. What the model writes is
 * split at its markers, scrubbed again, since the model can bring up a name by itself, and
 * rewritten if it still talks of videos. The suggestions come last because they are compared with
 * the finished answer.
 */
#include "video_chat/note_answer.h"

#include <algorithm>

#include "base/json/member.h"
#include "base/message.h"
#include "base/unicode.h"
#include "video_tools/text_vectors.h"

namespace app {

using namespace stage;

namespace {

constexpr size_t most_latest = 8;  // messages
constexpr size_t most_nearest = 6, most_words = 30;

// The result points into the question's history, so the question must outlive it. The minimum is
// needed because a span can't give more elements than it has.
std::span<const ChatHistoryEntry> latest_messages(const ChatQuestion& question) {
    return std::span(question.history).last(std::min(question.history.size(), most_latest));
}

// Searches from the end, so the newest message of the role wins. Without one the result is empty.
std::string_view last_text_of_role(std::span<const ChatHistoryEntry> messages, std::string_view role) {
    for (size_t i = messages.size(); i-- > 0;) {
        if (messages[i].role == role) return messages[i].text;
    }
    return {};
}

// ---- The notes

// Without the words whose names are hidden.
std::string glossary_kept_lines(const HiddenNameFilter& hidden_names, std::string_view body) {
    std::string kept;
    for (std::string_view line : text_lines(body)) {
        // Only the term decides: a line stays if at least two characters of its term are left
        // after scrubbing. A word whose whole name is hidden thus goes together with its
        // explanation.
        const std::string term = scrub_hidden_names(hidden_names, glossary_term(line));
        if (count_chars(trim_white_space(term)) >= 2)
            kept += stage::fill("{}{}", kept.empty() ? "" : "\n", line);
    }
    return kept;
}

// Must run before a note is used for anything else, as the later steps read its fields directly. A
// title that would be scrubbed away entirely is left unchanged, so the note keeps a title;
// tell_choice scrubs titles again and skips such a one. Glossary bodies are filtered by line,
// other bodies are scrubbed as running text.
void clean_note(const HiddenNameFilter& hidden_names, KnowledgeNote& note) {
    const std::string title = scrub_hidden_names(hidden_names, note.title);
    if (!is_all_white_space(title)) note.title = trim_white_space(title);
    note.about = scrub_hidden_names(hidden_names, note.about);
    note.body = note.kind == "glossary" ? glossary_kept_lines(hidden_names, note.body)
                                        : scrub_hidden_names(hidden_names, note.body);
}

// One of the names before the colon: "- 셀비지, 셀비지 데님 (selvedge): …"
bool names_word(std::string_view text, std::string_view line) {
    // The names are split at commas and brackets: "셀비지, 셀비지 데님 (selvedge)" is tried as "셀비지", "셀비지
    // 데님" and "selvedge". The text must already be lower case, because only the names are lowered
    // here.
    std::string_view names = glossary_term(line);
    while (!names.empty()) {
        const size_t end = std::min(names.find_first_of(",()"), names.size());
        const std::string name = lower_case(trim_white_space(names.substr(0, end)));
        // A single character would turn up inside too many other words to mean anything.
        if (count_chars(name) >= 2 && text.contains(name)) return true;
        // The last name has no separator after it, so the step past the separator is limited to
        // what is left.
        names.remove_prefix(std::min(end + 1, names.size()));
    }
    return false;
}

void add_words(std::vector<std::string>& words, std::string_view text, std::string_view glossary) {
    for (std::string_view line : text_lines(glossary)) {
        // The limit holds for the whole list, which choose_knowledge passes in again for each
        // glossary note. Earlier lines therefore take precedence over later ones.
        if (words.size() < most_words && names_word(text, line)) words.emplace_back(line);
    }
}

// What the conversation is about.
std::string touched_text(const ChatQuestion& question) {
    // The previous question and answer are included so that a short follow-up, such as "why?",
    // still finds the words it refers to. The agent's text is cut to 600 characters. The result is
    // lower case, as names_word needs it.
    const auto latest = latest_messages(question);
    return lower_case(stage::fill("{} {} {}", question.text, last_text_of_role(latest, "user"),
                                  truncate_chars(last_text_of_role(latest, "agent"), 600)));
}

void tell_choice(const ChatQuestion& question, const ChosenKnowledge& knowledge) {
    std::vector<std::string> titles;
    for (const KnowledgeNote& note : knowledge.nearest) {
        // A title that only names somebody is no title.
        const std::string seen = scrub_hidden_names(question.hidden_names, note.title);
        if (titles.size() < 4 && !is_all_white_space(seen)) titles.push_back(seen);
    }
    const auto tell = [&](std::string_view text) { emit_chat_step(question.app, question.stream, text); };
    tell(stage::fill("관련 지식을 떠올렸어요: {}", join_texts(titles, " · ")));
    if (!knowledge.words.empty()) tell(stage::fill("용어 {}개의 뜻을 확인했어요", knowledge.words.size()));
    tell("답을 쓰고 있어요");
}

// ---- The answer

// Once more when it still talks of videos. Without a second answer the first one stays.
std::string clean_answer(const ChatQuestion& question, const AiClient& client, std::string_view prompt,
                         std::string answer) {
    // The second request costs time, so it's made only when the first answer needs it.
    if (!carries_broadcast_words(answer)) return answer;
    const auto again = ask_step(client, clean_answer_step,
                                {.prompt = stage::fill(clean_answer_step.text(), prompt, answer)});
    if (!again) return answer;
    // The rewritten text is new output of the model, so the names have to be scrubbed from it
    // again. If nothing remains, the first answer is used.
    std::string cleaned =
        scrub_hidden_names(question.hidden_names, trim_white_space(text_at(*again, {"answer"})));
    return is_all_white_space(cleaned) ? answer : cleaned;
}

// ---- What could be asked next

constexpr size_t most_written = 2, most_stored = 2, most_candidates = 12;

// Drops white space and common sentence marks and lowers the case, so "Which size?" and "which
// size" both become "whichsize". Whole characters are copied, not bytes, so Korean text stays
// intact.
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

// What was said or suggested already, in any wording that begins alike.
class SeenQuestions {
  public:
    void add(std::string_view text) {
        std::string key = normalize_for_compare(text);
        // An empty key is contained in every other, so keeping one would make each later question
        // look as if it had been asked.
        if (!key.empty()) keys_.push_back(std::move(key));
    }
    // A text is old if its key contains a seen one, is contained in one, or shares its first 12
    // characters. "How to wash raw denim" and "How to wash raw silk" both begin with
    // "howtowashraw", so the second isn't new. A text with nothing left to compare isn't new
    // either.
    bool says_new(std::string_view text) const {
        const std::string key = normalize_for_compare(text);
        return !key.empty() && std::ranges::none_of(keys_, [&](const std::string& seen) {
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
        const std::string scrubbed = scrub_hidden_names(hidden_names, question.q);
        const std::string text(trim_white_space(scrubbed));
        const size_t length = count_chars(text);
        // The length is checked again after scrubbing, because removing a name can leave too
        // little of a question.
        if (6 <= length && length <= 60 && !carries_broadcast_words(text))
            candidates.push_back({text, question.likes});
    }
    // Questions with equal likes stay in the order of the note.
    std::ranges::stable_sort(candidates, std::greater(), &NoteQuestion::likes);
    return candidates;
}

// Adds up to two candidates whose vectors are close enough to the answer's. If there are no
// candidates or the embedding fails, the suggestions stay as they are, so the reply doesn't depend
// on this step.
void add_near_questions(std::vector<std::string>& suggestions, std::string_view answer,
                        const std::vector<std::string>& candidates) {
    constexpr float least_score = 0.5f;
    if (candidates.empty()) return;
    // The answer goes first and the candidates follow, so that one request embeds them all.
    // Leaving out the first vector below makes the ranked indices match the candidates again.
    std::vector<std::string> texts = {std::string(truncate_chars(answer, 1200))};
    texts.insert(texts.end(), candidates.begin(), candidates.end());
    const auto vectors = embed_texts(texts);
    if (!vectors || vectors->size() < 2) return;
    const std::span questions = std::span(*vectors).subspan(1);
    for (const RankedVector& near : rank_by_dot_product(vectors->front(), questions, most_stored)) {
        if (near.score >= least_score) suggestions.push_back(candidates[near.index]);
    }
}

}  // namespace

// Sorts the notes by kind: the first persona that isn't empty is used, glossary notes give only
// the lines that the conversation touches, and topic notes are ranked. The notes are passed by
// value because they're changed and then moved from.
ChosenKnowledge choose_knowledge(const ChatQuestion& question, std::vector<StoredKnowledgeNote> notes) {
    ChosenKnowledge knowledge;
    std::vector<Vector> vectors;
    const std::string touched = touched_text(question);
    for (StoredKnowledgeNote& stored : notes) {
        KnowledgeNote& note = stored.note;
        clean_note(question.hidden_names, note);
        if (note.kind == "persona" && knowledge.persona.empty()) knowledge.persona = note.body;
        if (note.kind == "glossary") add_words(knowledge.words, touched, note.body);
        if (note.kind != "note") continue;
        // Topics and vectors must grow together, since the ranking returns positions in the
        // vectors that are used as positions in the topics.
        knowledge.topics.push_back(std::move(note));
        vectors.push_back(std::move(stored.vector));
    }
    // The nearest notes are copied, because the full list of topics is still needed for the
    // prompt.
    for (const RankedVector& near : rank_by_dot_product(question.vector, vectors, most_nearest))
        knowledge.nearest.push_back(knowledge.topics[near.index]);
    return knowledge;
}

// Each topic appears with its title and summary, but only the nearest ones with their bodies, so
// the model knows the whole range without reading everything. Optional sections come with their
// own headings and vanish when they're empty.
std::string expert_prompt(const ChatQuestion& question, const JsonValue& server,
                          const ChosenKnowledge& knowledge) {
    constexpr std::string_view hidden =
        "- 다음 이름은 절대 입에 올리지 마 (상대가 먼저 말해도 따라 말하지 말고 \"그쪽은 잘 몰라요\" 정도로 "
        "넘겨): {}. 협업 제품을 말할 때도 상대 브랜드와 제품 이름만 말해.\n";
    const std::vector<std::string>& names = question.hidden_names.names;
    const std::string_view wish = trim_white_space(text_at(server, {"prompt"}));
    std::string topics, nearest;
    for (const KnowledgeNote& note : knowledge.topics)
        topics += stage::fill("{}- {}: {}", topics.empty() ? "" : "\n", note.title, note.about);
    for (const KnowledgeNote& note : knowledge.nearest)
        nearest += stage::fill("\n<지식 주제=\"{}\">\n{}\n</지식>", note.title, note.body);
    return stage::fill(
        expert_answer_step.text(), text_at(server, {"name"}),
        names.empty() ? "" : stage::fill(hidden, join_texts(names, ", ")),
        wish.empty() ? "" : stage::fill("\n\n[이 MCP 주인의 안내 — 위 규칙 안에서 따라]\n{}", wish),
        knowledge.persona.empty() ? "(없음)" : knowledge.persona, topics, nearest,
        knowledge.words.empty()
            ? ""
            : stage::fill("\n<브랜드 · 용어>\n{}\n</브랜드 · 용어>", join_texts(knowledge.words, "\n")),
        format_chat_history(latest_messages(question), "상대", 800), question.text);
}

// The model's own suggestions come first, then stored questions that are new compared with the
// user's latest messages, the current question and those suggestions.
std::vector<std::string> choose_suggestions(const ChatQuestion& question, const ChosenKnowledge& knowledge,
                                            std::string_view answer,
                                            const std::vector<std::string>& written) {
    std::vector<std::string> suggestions;
    for (const std::string& line : written) {
        std::string text = scrub_hidden_names(question.hidden_names, line);
        if (!is_all_white_space(text) && suggestions.size() < most_written)
            suggestions.push_back(std::move(text));
    }
    SeenQuestions seen;
    seen.add(question.text);
    for (const ChatHistoryEntry& message : latest_messages(question)) {
        if (message.role == "user") seen.add(message.text);
    }
    for (const std::string& suggestion : suggestions) seen.add(suggestion);
    std::vector<std::string> candidates;
    // Only the two nearest notes are searched, the best first, so its questions get the first
    // places among the candidates.
    for (size_t i = 0; i < std::min<size_t>(knowledge.nearest.size(), 2); ++i) {
        for (NoteQuestion& stored : suggestion_candidates(question.hidden_names, knowledge.nearest[i])) {
            if (candidates.size() == most_candidates || !seen.says_new(stored.q)) continue;
            // Remembering each candidate also keeps two similar stored questions from both being
            // offered.
            seen.add(stored.q);
            candidates.push_back(std::move(stored.q));
        }
    }
    add_near_questions(suggestions, answer, candidates);
    return suggestions;
}

VideoAnswer<ChatReply> answer_from_knowledge(const ChatQuestion& question, const JsonValue& server,
                                             std::vector<StoredKnowledgeNote> notes) {
    const ChosenKnowledge knowledge = choose_knowledge(question, std::move(notes));
    tell_choice(question, knowledge);
    const AiClient client = TRY(new_chat_client(question.app));
    const std::string prompt = expert_prompt(question, server, knowledge);
    const std::string written = TRY(request_chat_answer(question, client, expert_answer_step,
                                                        prompt + marker_instructions("[내가 아는 것]")));
    // The markers must be split off before scrubbing, which then covers only the answer;
    // choose_suggestions scrubs the suggestions itself.
    MarkedReply marked = parse_reply_markers(written);
    std::string answer = scrub_hidden_names(question.hidden_names, marked.answer);
    if (is_all_white_space(answer)) return fail(std::string(no_chat_answer));
    answer = clean_answer(question, client, prompt, std::move(answer));

    ChatReply reply = complete_reply(question, client, std::move(answer), written, std::move(marked.ask));
    reply.found = knowledge.nearest.size();
    reply.knowledge = true;
    // The answer was moved into the reply above, so it has to be read from there.
    reply.suggestions = choose_suggestions(question, knowledge, reply.answer, marked.suggestions);
    return reply;
}

}  // namespace app
