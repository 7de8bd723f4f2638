/*
 * Answers a question from a server's stored notes. The notes are narrowed to those that suit the
 * question and put into one prompt with the persona, word meanings and conversation. The model's
 * reply is then split at its markers, scrubbed of hidden names and, if it still speaks of videos,
 * requested once more. The raw reply is kept beside the cleaned answer because completing the
 * reply takes both, and suggestions are chosen last, against the finished answer.
 */
#include "video_chat/question/note_answer.h"

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/text.h"
#include "base/text/unicode.h"
#include "video_chat/question/suggestions.h"

namespace app {

using namespace stage;

namespace {

void tell_choice(const ChatQuestion& question, const ChosenKnowledge& knowledge) {
    std::vector<std::string> titles;
    for (const KnowledgeNote& note : knowledge.nearest) {
        // A title that consists only of a name isn't usable.
        const std::string seen = scrub_hidden_names(question.hidden_names, note.title);
        // A title that is skipped uses up no place, so a fifth note can still be named if an
        // earlier title was blank.
        if (titles.size() < 4 && !is_all_white_space(seen)) titles.push_back(seen);
    }
    const auto tell = [&](std::string_view text) { emit_chat_step(question.app, question.stream, text); };
    tell(stage::fill("관련 지식을 떠올렸어요: {}", join(titles, " · ")));
    if (!knowledge.words.empty()) tell(stage::fill("용어 {}개의 뜻을 확인했어요", knowledge.words.size()));
    tell("답을 쓰고 있어요");
}

// ---- The answer

// Asks again if the answer still mentions videos. If that fails, the first answer is kept.
std::string clean_answer(const ChatQuestion& question, const AiClient& client, std::string_view prompt,
                         std::string answer) {
    // Without such words there is no second request. The second answer isn't tested again, so one
    // question causes at most one rewrite.
    if (!carries_broadcast_words(answer)) return answer;
    const auto again = ask_step(client, clean_answer_step,
                                {.prompt = stage::fill(clean_answer_step.text(), prompt, answer)});
    if (!again) return answer;
    std::string cleaned =
        scrub_hidden_names(question.hidden_names, trim_white_space(text_at(*again, {"answer"})));
    // Scrubbing can leave nothing of the second answer, and a blank one must not replace an answer
    // that can be read.
    return is_all_white_space(cleaned) ? answer : cleaned;
}

}  // namespace

// The arguments fill the step's text by position, so their order must stay that of its
// placeholders. Optional blocks bring their own line breaks and leave no gap when they are empty.
std::string expert_prompt(const ChatQuestion& question, const JsonValue& server,
                          const ChosenKnowledge& knowledge) {
    constexpr std::string_view hidden =
        "- 다음 이름은 절대 입에 올리지 마 (상대가 먼저 말해도 따라 말하지 말고 \"그쪽은 잘 몰라요\" 정도로 "
        "넘겨): {}. 협업 제품을 말할 때도 상대 브랜드와 제품 이름만 말해.\n";
    const std::vector<std::string>& names = question.hidden_names.own_names;
    const std::string_view wish = trim_white_space(text_at(server, {"prompt"}));
    std::string topics, nearest;
    // Topics give one line each, title and description, to show what is known. The nearest notes
    // below bring their whole body.
    for (const KnowledgeNote& note : knowledge.topics)
        topics += stage::fill("{}- {}: {}", topics.empty() ? "" : "\n", note.title, note.about);
    for (const KnowledgeNote& note : knowledge.nearest)
        nearest += stage::fill("\n<지식 주제=\"{}\">\n{}\n</지식>", note.title, note.body);
    return stage::fill(
        expert_answer_step.text(), text_at(server, {"name"}),
        names.empty() ? "" : stage::fill(hidden, join(names, ", ")),
        wish.empty() ? "" : stage::fill("\n\n[이 MCP 주인의 안내 — 위 규칙 안에서 따라]\n{}", wish),
        knowledge.persona.empty() ? "(없음)" : knowledge.persona, topics, nearest,
        knowledge.words.empty()
            ? ""
            : stage::fill("\n<브랜드 · 용어>\n{}\n</브랜드 · 용어>", join(knowledge.words, "\n")),
        format_chat_history(latest_messages(question.history), "상대", 800), question.text);
}

VideoAnswer<ChatReply> answer_from_knowledge(const ChatQuestion& question, const JsonValue& server,
                                             std::vector<StoredKnowledgeNote> notes) {
    const ChosenKnowledge knowledge = choose_knowledge(question, std::move(notes));
    tell_choice(question, knowledge);
    const AiClient client = TRY(new_chat_client(question.app));
    // Kept without the marker instructions, because clean_answer puts this prompt into its own
    // request, which wants a plain answer.
    const std::string prompt = expert_prompt(question, server, knowledge);
    const std::string written = TRY(request_chat_answer(question, client, expert_answer_step,
                                                        prompt + marker_instructions("[내가 아는 것]")));
    MarkedReply marked = parse_reply_markers(written);
    std::string answer = scrub_hidden_names(question.hidden_names, marked.answer);
    // Tested after scrubbing, since a reply that holds just markers or a hidden name becomes blank
    // at this point.
    if (is_all_white_space(answer)) return fail(std::string(no_chat_answer));
    answer = clean_answer(question, client, prompt, std::move(answer));

    ChatReply reply = complete_reply(question, client, std::move(answer), written, std::move(marked.ask));
    reply.found = knowledge.nearest.size();
    reply.knowledge = true;
    // Reads reply.answer, so it has to follow complete_reply; the local answer has been moved away
    // by then.
    reply.suggestions = choose_suggestions(question, knowledge.nearest, reply.answer, marked.suggestions);
    return reply;
}

}  // namespace app
