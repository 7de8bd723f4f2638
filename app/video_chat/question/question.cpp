/*
 * Decides whether a question is answered on this computer or by the back end, and prepares it for
 * the local way. An empty result from video_chat_task hands the question over, while an error ends
 * the request without trying the back end. Locally, a model first rewrites the question, then the
 * search words become a vector and the hidden names a filter. All of this travels in one
 * ChatQuestion to the code that answers from a server or from chunks.
 */
#include "video_chat/question/question.h"

#include <iostream>

#include "backend/session.h"
#include "base/json/member.h"
#include "base/message.h"
#include "base/text/text.h"
#include "base/text/unicode.h"
#include "video_chat/knowledge/server.h"
#include "video_chat/question/chunk_answer.h"
#include "video_chat/question/server_answer.h"
#include "video_store/dictionary.h"
#include "video_tools/python/text_vectors.h"

namespace app {

using namespace stage;

namespace {

constexpr size_t most_latest = 6;  // messages that show what "that one" refers to

// ---- Understanding the question

// Shows the model how names are spelt. It can correct a question without them too.
VideoAnswer<std::string> dictionary_names() {
    Database database = TRY(open_main_db());
    const auto entries = load_dictionary_names(database, 200);
    // A failed load merely gives no names. A database that can't be opened is an error here, but
    // rewrite_question catches it and goes on with the question as asked.
    return entries ? std::string(truncate_chars(join(*entries), 3000)) : "";
}

AgentAnswer ask_rewrite(App& app, const AskedQuestion& asked, std::span<const ChatHistoryEntry> latest) {
    const std::string names = TRY(dictionary_names());
    return ask_step(TRY(new_chat_client(app)), question_step,
                    {.prompt = stage::fill(question_step.text(), names,
                                           format_chat_history(latest, "상대", 300), asked.text)});
}

// ---- Choosing who answers

VideoAnswer<bool> has_index() {
    Database database = TRY(open_main_db());
    int64_t videos = 0;
    // COUNT(*) gives one row even for an empty table, so rows.front() exists.
    const auto rows = TRY(query_videos(database, "SELECT COUNT(*) FROM local_videos"));
    TRY(read_row(rows.front(), videos));
    return videos > 0;
}

VideoAnswer<HiddenNameFilter> read_hidden_names() {
    Database database = TRY(open_main_db());
    return compile_hidden_name_filter(TRY(load_hidden_names(database)));
}

// Ends with a blank line because the question is appended directly to it. Without a profile the
// result is empty and the question stands alone.
std::string profile_block(std::string_view profile) {
    constexpr std::string_view block =
        "[상대에 대해 아는 것 — 사이즈 · 핏을 말할 때 이걸 기준으로 하고, 여기 있는 건 다시 묻지 마] {}\n\n";
    return profile.empty() ? "" : stage::fill(block, profile);
}

VideoAnswer<JsonValue> ask_back_end(App& app, const AskedQuestion& asked) {
    JsonValue::Array history;
    for (const ChatHistoryEntry& entry : asked.history)
        history.push_back(JsonValue::Object{{"role", entry.role}, {"text", entry.text}});
    JsonValue::Object body{{"question", std::string(truncate_chars(asked.text, 990))},
                           {"history", std::move(history)}};
    // The member is left out, not sent empty, when no server was named.
    if (!asked.mcp.empty()) body["mcp"] = asked.mcp;
    return call_backend_json(app, "POST", "/v1/video-data/chat", std::move(body));
}

}  // namespace

RewrittenQuestion rewrite_question(App& app, const AskedQuestion& asked) {
    const auto latest = latest_messages(asked.history, most_latest);
    const auto answer = ask_rewrite(app, asked, latest);
    // The failure is logged and not returned: both members below then take their fallback, so a
    // question can be answered without the rewrite.
    if (!answer) std::cerr << stage::fill("질문을 다듬지 못했어요: {}\n", answer.error());
    // A model that starts to answer the question writes much more than this.
    const size_t most_chars = 3 * count_chars(asked.text) + 120;
    // Uses the fallback if there is no answer, or if the member is blank or too long. Each member
    // is judged alone, so a good "fixed" can stand beside a fallback for "query".
    const auto accept = [&](std::string_view member, std::string otherwise) {
        const std::string_view text = answer ? trim_white_space(text_at(*answer, {member})) : "";
        return text.empty() || count_chars(text) > most_chars ? otherwise : std::string(text);
    };
    // The fallback search adds the user's last message, so "두부" asked after "김치찌개" looks for "두부
    // 김치찌개".
    RewrittenQuestion meant = {
        accept("fixed", asked.text),
        accept("query",
               stage::fill("{} {}", asked.text, truncate_chars(last_text_of_role(latest, "user"), 200)))};
    if (meant.text != asked.text)
        emit_chat_step(app, asked.stream, stage::fill("이렇게 읽었어요: {}", meant.text));
    emit_chat_step(app, asked.stream, stage::fill("찾을 내용: {}", cut_with_ellipsis(meant.search, 120)));
    return meant;
}

VideoAnswer<ChatAnswer> answer_chat(App& app, const AskedQuestion& asked) {
    if (asked.text.empty()) return fail(std::string("질문이 비어 있어요"));
    if (auto reply = TRY(video_chat_task(app, asked))) return *std::move(reply);
    return TRY(ask_back_end(app, asked));
}

VideoAnswer<std::optional<ChatReply>> video_chat_task(App& app, const AskedQuestion& asked) {
    // The tool is checked first, so the database isn't opened when no vector could be made anyway.
    if (!text_vector_tool_ready() || !TRY(has_index())) return std::nullopt;
    std::optional<JsonValue> server;
    if (!asked.mcp.empty()) {
        server = TRY(find_mcp_server(app, asked.mcp));
        if (!server) return std::nullopt;  // belongs to somebody else, so only the back end knows it
    }
    // Steps are told from here on, after the last point where the question can be handed to the
    // back end. A question that is handed over shows none of them.
    emit_chat_step(app, asked.stream, "질문을 읽고 있어요");
    RewrittenQuestion meant = rewrite_question(app, asked);
    std::vector<Vector> vectors = TRY(embed_texts({meant.search}));
    if (vectors.empty()) return fail(std::string("질문을 벡터로 바꾸지 못했어요"));
    HiddenNameFilter hidden_names = TRY(read_hidden_names());
    // The profile goes into the text that the model reads but not into the search words or their
    // vector, so it doesn't change what is found. meant.search is moved last, after embed_texts
    // has used it.
    ChatQuestion question = {.app = app,
                             .stream = asked.stream,
                             .text = profile_block(asked.profile) + meant.text,
                             .history = asked.history,
                             .vector = std::move(vectors.back()),
                             .hidden_names = std::move(hidden_names),
                             .search = std::move(meant.search)};
    if (server) return TRY(answer_from_server(std::move(question), *server));
    return TRY(answer_from_chunks(question));
}

}  // namespace app
