#include "video_chat/commands.h"

#include "video_chat/build.h"
#include "video_chat/rooms.h"
#include "video_chat/search.h"
#include "video_tools/text_vectors.h"

namespace app {

using namespace stage;

namespace {

// ---- The index

Answer<void> video_textvec_install(Caller& caller) {
    TRY(install_text_vector_tool(caller.app));
    return {};
}

Answer<LocalBuildReport> video_local_build(Caller& caller,
                                           const std::optional<std::vector<std::string>>& ids) {
    return TRY(build_local_index(caller.app, ids));
}

Answer<std::vector<LocalChunk>> video_local_search(Caller&, const std::string& query,
                                                   const std::optional<std::string>& domain,
                                                   const std::optional<std::string>& kind) {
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
    return TRY(log_chat_message(
        room, {0, role, body, tools, mcp.value_or(""), created_at, extra.value_or(JsonValue())}));
}

Answer<void> video_chat_set_extra(Caller&, int64_t id, const JsonValue& extra) {
    TRY(set_chat_extra(id, extra));
    return {};
}

constexpr CommandRow rows[] = {
    row<video_textvec_install>("video_textvec_install"),
    row<video_local_build, "ids">("video_local_build"),
    row<video_local_search, "query", "domain", "kind">("video_local_search"),
    row<video_local_status>("video_local_status"),
    row<video_chat_history, "room", "limit">("video_chat_history"),
    row<video_chat_log, "room", "role", "body", "tools", "mcp", "createdAt", "extra">("video_chat_log"),
    row<video_chat_set_extra, "id", "extra">("video_chat_set_extra"),
};

}  // namespace

const std::span<const CommandRow> video_chat_commands = rows;

}  // namespace app
