// The messages in the rooms of the library's chat. They are only stored on this computer.
#pragma once

#include "base/json/record.h"
#include "video_store/query.h"

namespace app {

struct ChatMessage {
    int64_t id = 0;
    std::string role;  // "user" or "agent"
    std::string body;
    std::vector<std::string> tools = {};  // a line for each step of the answer
    std::string mcp = {};                 // the server that was asked; may be empty
    int64_t created_at = 0;               // milliseconds since 1970
    stage::JsonValue extra = stage::JsonValue::Object();
};
constexpr auto json_record(ChatMessage*) {
    using M = ChatMessage;
    using stage::json_member, stage::Required;
    return stage::json_members(
        "ChatMessage", json_member<&M::id>("id", Required), json_member<&M::role>("role", Required),
        json_member<&M::body>("body", Required), json_member<&M::tools>("tools", Required),
        json_member<&M::mcp>("mcp", Required), json_member<&M::created_at>("created_at", Required),
        json_member<&M::extra>("extra", Required));
}

// Returns the latest messages, the oldest of them first.
VideoAnswer<std::vector<ChatMessage>> read_chat_room(std::string_view room, std::optional<int64_t> limit);
// Returns the message's ID.
VideoAnswer<int64_t> log_chat_message(std::string_view room, const ChatMessage& message);
VideoAnswer<void> set_chat_extra(int64_t id, const stage::JsonValue& extra);

}  // namespace app
