/*
 * Connects the names of the video chat's commands with the functions that do the work. A handler
 * receives the Caller and typed arguments, replaces some missing ones with empty values, passes
 * them on and returns the result, while TRY hands any error back to the caller. The table at the
 * end ties each name to its handler, and video_chat_commands makes it available outside.
 */
#include "video_chat/commands.h"

#include "backend/servers.h"
#include "base/text/unicode.h"
#include "video_chat/index/build.h"
#include "video_chat/index/search.h"
#include "video_chat/knowledge/build.h"
#include "video_chat/outfit.h"
#include "video_chat/question/question.h"
#include "video_chat/rooms.h"
#include "video_tools/python/text_vectors.h"

namespace app {

using namespace stage;

namespace {

// ---- The index

Answer<void> video_textvec_install(Caller& caller) {
    TRY(install_text_vector_tool(caller.app));
    return {};
}

// Missing ids are passed on as such, so build_local_index can tell them from an empty list.
Answer<LocalBuildReport> video_local_build(Caller& caller,
                                           const std::optional<std::vector<std::string>>& ids) {
    return TRY(build_local_index(caller.app, ids));
}

Answer<std::vector<LocalChunk>> video_local_search(Caller&, const std::string& query,
                                                   const std::optional<std::string>& domain,
                                                   const std::optional<std::string>& kind) {
    // A missing domain or kind becomes an empty text, so the search can't tell it from one that
    // was given empty.
    return TRY(search_local_chunks(query, {domain.value_or(""), kind.value_or("")}));
}

Answer<LocalIndexStatus> video_local_status(Caller&) {
    return TRY(local_index_status());
}

// ---- Rooms

Answer<std::vector<ChatMessage>> video_chat_history(Caller&, const std::string& room,
                                                    std::optional<int64_t> limit) {
    return TRY(read_chat_room(room, limit));
}

Answer<int64_t> video_chat_log(Caller&, const std::string& room, const std::string& role,
                               const std::string& body, const std::vector<std::string>& tools,
                               const std::optional<std::string>& mcp, int64_t created_at,
                               const std::optional<JsonValue>& extra) {
    // The values are matched by position, so they must stay in the order in which ChatMessage
    // takes them. A missing mcp becomes an empty text, and a missing extra a default JsonValue.
    return TRY(log_chat_message(
        room, {0, role, body, tools, mcp.value_or(""), created_at, extra.value_or(JsonValue())}));
}

Answer<void> video_chat_set_extra(Caller&, int64_t id, const JsonValue& extra) {
    TRY(set_chat_extra(id, extra));
    return {};
}

// ---- Questions

Answer<ChatAnswer> video_chat(Caller& caller, const std::string& question,
                              const std::vector<JsonValue>& history, const std::optional<std::string>& mcp,
                              const std::optional<std::string>& stream,
                              const std::optional<std::string>& profile) {
    // White space around the question, mcp and profile is dropped, so an mcp of blanks equals a
    // missing one. The stream is passed on unchanged and may stay unset.
    const auto trimmed = [](const std::string& text) { return std::string(trim_white_space(text)); };
    return TRY(answer_chat(caller.app, {trimmed(question), read_chat_history(history),
                                        trimmed(mcp.value_or("")), stream, trimmed(profile.value_or(""))}));
}

// ---- Knowledge servers

Answer<JsonValue> video_mcp_knowledge(Caller& caller, const std::string& slug, bool start) {
    // The slug becomes part of the request's path, so it must pass this check before the back end
    // is called.
    TRY(check_mcp_slug(slug));
    // Both methods use the same path: `start` sends a POST, otherwise a GET asks.
    return TRY(call_backend_json(caller.app, start ? "POST" : "GET",
                                 "/v1/video-mcp/servers/" + slug + "/knowledge"));
}

Answer<JsonValue> video_mcp_knowledge_build(Caller& caller, const std::string& slug) {
    return TRY(build_mcp_knowledge(caller.app, slug));
}

// ---- Outfits

Answer<OutfitImage> video_outfit_image(Caller& caller, const std::string& outfit,
                                       const std::optional<std::string>& label,
                                       const std::optional<std::vector<std::string>>& products,
                                       const std::optional<JsonValue>& model) {
    // Matched by position too. Missing products become an empty list, and a missing label an empty
    // text.
    return TRY(
        draw_outfit(caller.app, {outfit, label.value_or(""), products.value_or(std::vector<std::string>()),
                                 model.value_or(JsonValue())}));
}

Answer<std::vector<OutfitEntry>> video_images(Caller&) {
    return TRY(list_outfit_images());
}

// The names after a handler follow its parameters after the Caller: "createdAt" is the sixth name,
// as created_at is the sixth parameter. A new parameter needs its name at the same place; a
// handler that takes only the Caller has none.
constexpr CommandRow rows[] = {
    row<video_textvec_install>("video_textvec_install"),
    row<video_local_build, "ids">("video_local_build"),
    row<video_local_search, "query", "domain", "kind">("video_local_search"),
    row<video_local_status>("video_local_status"),
    row<video_chat_history, "room", "limit">("video_chat_history"),
    row<video_chat_log, "room", "role", "body", "tools", "mcp", "createdAt", "extra">("video_chat_log"),
    row<video_chat_set_extra, "id", "extra">("video_chat_set_extra"),
    row<video_chat, "question", "history", "mcp", "stream", "profile">("video_chat"),
    row<video_mcp_knowledge, "slug", "start">("video_mcp_knowledge"),
    row<video_mcp_knowledge_build, "slug">("video_mcp_knowledge_build"),
    row<video_outfit_image, "outfit", "label", "products", "model">("video_outfit_image"),
    row<video_images>("video_images"),
};

}  // namespace

// The span doesn't own the rows, but they last as long as the program. The header's `extern`
// declaration must be included here, as a const at namespace scope would otherwise be invisible to
// other files.
const std::span<const CommandRow> video_chat_commands = rows;

}  // namespace app
