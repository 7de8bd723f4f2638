/*
 * Sorts a server's notes by kind into the persona, the glossary lines and the notes about topics,
 * and picks the topics nearest to the question. Every note passes through clean_note first, and
 * its kind then decides where it goes. A glossary line is chosen only if one of its names occurs
 * in the latest messages. Topics and their vectors are collected side by side, so that a rank
 * among the vectors leads back to its note.
 */
#include "video_chat/question/chosen_knowledge.h"

#include "base/message.h"
#include "base/text/text.h"
#include "base/text/unicode.h"
#include "video_chat/reply/talk.h"

namespace app {

using namespace stage;

namespace {

constexpr size_t most_nearest = 6, most_words = 30;

// A glossary has lines such as "- name, other names: meaning". Returns the part before the colon.
std::string_view glossary_term(std::string_view line) {
    while (line.starts_with("- ")) line.remove_prefix(2);
    // Without a colon, find returns npos and the whole line counts as the term.
    return line.substr(0, line.find(':'));
}

// Leaves out words whose names are hidden.
std::string glossary_kept_lines(const HiddenNameFilter& hidden_names, std::string_view body) {
    std::string kept;
    for (std::string_view line : text_lines(body)) {
        const std::string term = scrub_hidden_names(hidden_names, glossary_term(line));
        // Less than two characters left after scrubbing can't name a word, so the line is dropped.
        if (count_chars(trim_white_space(term)) >= 2)
            kept += stage::fill("{}{}", kept.empty() ? "" : "\n", line);
    }
    return kept;
}

void clean_note(const HiddenNameFilter& hidden_names, KnowledgeNote& note) {
    const std::string title = scrub_hidden_names(hidden_names, note.title);
    if (!is_all_white_space(title)) note.title = trim_white_space(title);
    note.about = scrub_hidden_names(hidden_names, note.about);
    note.body = note.kind == "glossary" ? glossary_kept_lines(hidden_names, note.body)
                                        : scrub_hidden_names(hidden_names, note.body);
}

// Tells whether the text contains one of the names before the colon, as in "- 셀비지, 셀비지 데님 (selvedge):
// …".
bool names_word(std::string_view text, std::string_view line) {
    std::string_view names = glossary_term(line);
    while (!names.empty()) {
        // "셀비지, 셀비지 데님 (selvedge)" is split into "셀비지", "셀비지 데님" and "selvedge". Only the name is
        // converted to lower case here, so the text must be in lower case already.
        const size_t end = std::min(names.find_first_of(",()"), names.size());
        const std::string name = lower_case(trim_white_space(names.substr(0, end)));
        // A name of a single character would be found inside many unrelated words.
        if (count_chars(name) >= 2 && text.contains(name)) return true;
        // The last name may have no separator after it, and remove_prefix must not go past the
        // end.
        names.remove_prefix(std::min(end + 1, names.size()));
    }
    return false;
}

void add_words(std::vector<std::string>& words, std::string_view text, std::string_view glossary) {
    for (std::string_view line : text_lines(glossary)) {
        // The limit holds for all glossaries together, since the caller passes the same list for
        // each of them.
        if (words.size() < most_words && names_word(text, line)) words.emplace_back(line);
    }
}

// Returns everything that the conversation has touched.
std::string touched_text(const ChatQuestion& question) {
    const auto latest = latest_messages(question.history);
    return lower_case(stage::fill("{} {} {}", question.text, last_text_of_role(latest, "user"),
                                  truncate_chars(last_text_of_role(latest, "agent"), 600)));
}

}  // namespace

ChosenKnowledge choose_knowledge(const ChatQuestion& question, std::vector<StoredKnowledgeNote> notes) {
    ChosenKnowledge knowledge;
    std::vector<Vector> vectors;
    const std::string touched = touched_text(question);
    for (StoredKnowledgeNote& stored : notes) {
        KnowledgeNote& note = stored.note;
        clean_note(question.hidden_names, note);
        // The first persona with a text wins, and later ones are ignored.
        if (note.kind == "persona" && knowledge.persona.empty()) knowledge.persona = note.body;
        if (note.kind == "glossary") add_words(knowledge.words, touched, note.body);
        if (note.kind != "note") continue;
        // Both lists must grow together, as near.index below is a place in vectors and is used for
        // topics.
        knowledge.topics.push_back(std::move(note));
        vectors.push_back(std::move(stored.vector));
    }
    for (const RankedVector& near : rank_by_dot_product(question.vector, vectors, most_nearest))
        knowledge.nearest.push_back(knowledge.topics[near.index]);
    return knowledge;
}

}  // namespace app
