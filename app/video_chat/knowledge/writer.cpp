/*
 * Has a model turn the chunks of each topic into a note and then describe a perspective from those
 * notes, and builds the glossary from the material's terms without a model. A topic's chunks
 * become lines of a prompt, and the body and questions of the answer become the note, which also
 * carries the keys of its chunks. The perspective is made from the beginnings of finished notes,
 * so write_notes has to run before write_perspective.
 */
#include "video_chat/knowledge/writer.h"

#include <algorithm>
#include <map>

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/text.h"
#include "base/text/unicode.h"
#include "video_steps/groups.h"

namespace app {

using namespace stage;

namespace {

constexpr size_t most_prompt_bytes = 210'000, most_body_chars = 19'000, most_refs = 2000;
constexpr size_t most_questions = 6;
constexpr size_t most_glossary_bytes = 27'000;

// Stops at the first chunk that would push the text past the limit, even if a later, shorter one
// would still fit, so what reaches the prompt is an unbroken beginning of the topic's list. The
// indices must be valid for the material's chunks, as they aren't checked here.
std::string chunk_lines(const ServerMaterial& material, const KnowledgeTopic& topic) {
    std::string lines;
    for (size_t i : topic.chunks) {
        const KnowledgeChunk& chunk = material.chunks[i];
        const std::string line = stage::fill("- ({}) {}{}{}\n", chunk.kind, chunk.label,
                                             chunk.label.empty() ? "" : ": ", chunk.text);
        if (lines.size() + line.size() > most_prompt_bytes) break;
        lines += line;
    }
    return lines;
}

std::vector<std::string> chunk_keys(const ServerMaterial& material, const KnowledgeTopic& topic) {
    std::vector<std::string> keys;
    for (size_t i : topic.chunks) {
        if (keys.size() < most_refs) keys.push_back(material.chunks[i].key);
    }
    return keys;
}

VideoAnswer<KnowledgeNote> write_note(const AiClient& client, const ServerMaterial& material,
                                      const KnowledgeTopic& topic,
                                      const std::vector<std::string>& hidden_names) {
    // The topic's title is also put into the step's label, which tells apart the notes that are
    // written at the same time.
    const JsonValue answer = TRY(ask_step(client, note_step,
                                          {.prompt = note_prompt(material, topic, hidden_names),
                                           .label = stage::fill(note_step.label, topic.title)}));
    // An answer without a body counts as a failure, so no empty note is returned.
    const std::string_view body = trim_white_space(text_at(answer, {"body"}));
    if (body.empty()) return fail(stage::fill("\"{}\" 노트를 쓰지 못했어요", topic.title));
    return KnowledgeNote{"note",
                         topic.title,
                         topic.about,
                         std::string(truncate_chars(body, most_body_chars)),
                         chunk_keys(material, topic),
                         read_note_questions(answer)};
}

// If a term has several explanations, the longest is used.
std::vector<std::string> glossary_entries(const std::vector<KnowledgeChunk>& terms) {
    std::map<std::string, std::string> entries;
    for (const KnowledgeChunk& term : terms) {
        // Labels that differ only in case or outer spaces share an entry: "Denim " and "denim"
        // both become "denim". Terms without a label are skipped.
        const std::string key = lower_case(trim_white_space(term.label));
        if (key.empty()) continue;
        std::string text = one_line(term.text);
        std::string& entry = entries[key];
        if (count_chars(text) > count_chars(entry)) entry = std::move(text);
    }
    std::vector<std::string> sorted;
    for (auto& [key, entry] : entries) sorted.push_back(std::move(entry));
    // The map is ordered by label, but the result is ordered by the text of the explanations, so
    // the same terms give the same order whatever order they came in.
    std::ranges::sort(sorted);
    return sorted;
}

}  // namespace

std::string note_prompt(const ServerMaterial& material, const KnowledgeTopic& topic,
                        const std::vector<std::string>& hidden_names) {
    constexpr std::string_view hidden =
        "- 다음 이름은 채널 · 유튜버 이름이라 절대 쓰지 마: {}. 협업 상품명에 들어 있어도 빼고 상대 브랜드와 "
        "제품 이름만 써 (예: \"디스커스 × ○○ 아카이브 스웻\" → \"디스커스 아카이브 스웻(협업 라인)\").\n";
    // The hints about the topic and the hidden names are left out whole when there is nothing to
    // fill in, so the prompt has no empty brackets or lists.
    return stage::fill(note_step.text(), text_at(material.server, {"name"}), topic.title,
                       topic.about.empty() ? "" : stage::fill(" (다루는 것: {})", topic.about),
                       hidden_names.empty() ? "" : stage::fill(hidden, join(hidden_names, ", ")),
                       chunk_lines(material, topic));
}

std::vector<NoteQuestion> read_note_questions(const JsonValue& answer) {
    std::vector<NoteQuestion> questions;
    for (const JsonValue& entry : list_at(answer, {"questions"})) {
        std::string question = one_line(*entry.get<std::string>());
        const size_t length = count_chars(question);
        const bool asks = question.ends_with("?") || question.ends_with("？");
        // Both the ASCII and the full-width question mark count. The length is in characters,
        // including the mark, and once six questions are kept the rest are dropped.
        if (asks && 6 <= length && length <= 60 && questions.size() < most_questions)
            questions.push_back({std::move(question)});
    }
    // Earlier questions get more likes: three questions get 3, 2 and 1. Sorting by likes later
    // therefore keeps the model's order.
    for (size_t i = 0; i < questions.size(); ++i) questions[i].likes = int64_t(questions.size() - i);
    return questions;
}

VideoAnswer<std::vector<KnowledgeNote>> write_notes(const AiClient& client, const ServerMaterial& material,
                                                    const std::vector<KnowledgeTopic>& topics,
                                                    const std::vector<std::string>& hidden_names,
                                                    const std::function<void(size_t)>& starting) {
    std::vector<std::function<VideoAnswer<KnowledgeNote>()>> tasks;
    for (const KnowledgeTopic& topic : topics) {
        // The tasks refer to the arguments instead of copying them, so they must not outlive this
        // call.
        tasks.push_back([&]() -> VideoAnswer<KnowledgeNote> {
            // An exception becomes the failure of this one note instead of leaving the task.
            try {
                return write_note(client, material, topic, hidden_names);
            } catch (const std::exception& thrown) {
                return fail(stage::fill("노트를 쓰다 멈췄어요: {}", thrown.what()));
            }
        });
    }
    return ask_in_groups<KnowledgeNote>(note_step.at_once, tasks, starting);
}

VideoAnswer<KnowledgeNote> write_perspective(const AiClient& client, const ServerMaterial& material,
                                             const std::vector<KnowledgeNote>& notes) {
    std::string beginnings;
    for (const KnowledgeNote& note : notes) {
        beginnings += stage::fill("{}## {}\n{}\n{}", beginnings.empty() ? "" : "\n\n", note.title, note.about,
                                  truncate_chars(note.body, 900));
    }
    const JsonValue answer = TRY(ask_step(
        client, perspective_step,
        {.prompt = stage::fill(perspective_step.text(), text_at(material.server, {"name"}), beginnings)}));
    return KnowledgeNote{"persona", "관점", "", std::string(trim_white_space(text_at(answer, {"body"})))};
}

// Starts a new note when the next entry would exceed the limit, without splitting an entry. After
// entries of 20,000 and 6,000 bytes, one of 2,000 would make 28,000, so it opens a second note. An
// entry that is too long by itself gets its own note, and no terms give no notes. Only the entries
// are counted, not the dashes and line breaks between them.
std::vector<KnowledgeNote> glossary_notes(const std::vector<KnowledgeChunk>& terms) {
    std::vector<KnowledgeNote> notes;
    size_t length = 0;
    for (const std::string& entry : glossary_entries(terms)) {
        if (notes.empty() || length + entry.size() > most_glossary_bytes) {
            notes.push_back({"glossary", "브랜드 · 용어 풀이", "브랜드와 용어의 뜻", ""});
            length = 0;
        }
        length += entry.size();
        std::string& body = notes.back().body;
        body += stage::fill("{}- {}", body.empty() ? "" : "\n", entry);
    }
    return notes;
}

}  // namespace app
