/*
 * Streams a model's answer to the page while it is written, then fills in a reply around the
 * finished text. request_chat_answer hands each partial text to emit_chat_delta, and one
 * ChatDeltaContext per request remembers when the last event was sent and whether a marker was
 * seen. complete_reply works on the result afterwards and needs two texts: `answer` for the page
 * and `written`, in which the outfits are searched.
 */
#include "video_chat/reply/reply.h"

#include <iostream>

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/unicode.h"

namespace app {

using namespace stage;

namespace {

VideoAnswer<std::vector<GlossaryTerm>> explain_terms(const ChatQuestion& question, std::string_view answer) {
    Database database = TRY(open_main_db());
    return glossary_terms(database, answer, question.text, question.hidden_names);
}

}  // namespace

VideoAnswer<AiClient> new_chat_client(App& app) {
    AiClient client = TRY(new_library_client(app));
    client.model = "claude-sonnet-5-5";
    return client;
}

void emit_chat_delta(ChatDeltaContext& context, std::string_view text) {
    constexpr auto least_pause = std::chrono::milliseconds(30);
    constexpr size_t held_back = 12;  // characters that may be the start of a marker
    const ChatQuestion& question = context.question;
    if (!question.stream || context.marker_seen) return;
    const auto marker = find_reply_marker(text);
    const auto now = std::chrono::steady_clock::now();
    // A marker skips the pause, because no later call sends anything after it and the end of the
    // answer would be lost.
    if (!marker && context.last_delta && now - *context.last_delta < least_pause) return;
    // Names are removed before the end is held back. Cutting first could leave half a name that
    // the filter doesn't recognize.
    std::string seen =
        scrub_hidden_names(question.hidden_names, text.substr(0, marker.value_or(text.size())));
    if (marker) {
        context.marker_seen = true;
    } else {
        context.last_delta = now;
        // With 20 characters left after scrubbing, 8 are shown; with 12 or fewer, the event has an
        // empty text.
        const size_t count = count_chars(seen);
        seen = truncate_chars(seen, count - std::min(count, held_back));
    }
    question.app.events.emit("video-chat-delta",
                             json_text(JsonValue::Object{{"id", *question.stream}, {"text", seen}}));
}

VideoAnswer<std::string> request_chat_answer(const ChatQuestion& question, const AiClient& client,
                                             const AiStep& step, std::string prompt) {
    ChatDeltaContext context{question};
    const JsonValue answer =
        TRY(ask_step(client, step, {.prompt = std::move(prompt), .on_text = [&](std::string_view so_far) {
                                        emit_chat_delta(context, so_far);
                                    }}));
    std::string text(text_at(answer, {"answer"}));
    emit_chat_delta(context, text);
    return text;
}

ChatReply complete_reply(const ChatQuestion& question, const AiClient& client, std::string answer,
                         std::string_view written, std::optional<AskPrompt> ask) {
    // `answer` is moved away here, so the code below must read reply.answer.
    ChatReply reply = {.answer = std::move(answer),
                       .model = std::string(ai_client_name(client)),
                       .ask = ask_value(std::move(ask), question.hidden_names),
                       .outfits = parse_outfits(written, question.hidden_names)};
    // If words can't be explained, the answer is still useful.
    auto terms = explain_terms(question, reply.answer);
    if (terms) {
        reply.terms = *std::move(terms);
    } else {
        std::cerr << stage::fill("답에 나온 말을 풀이하지 못했어요: {}\n", terms.error());
    }
    return reply;
}

}  // namespace app
