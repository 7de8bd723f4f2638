// Used by everything that answers questions: the question with the earlier conversation, and progress
// messages for the user.
#pragma once

#include <span>

#include "base/json/record.h"
#include "command/command.h"
#include "video_store/products/vectors.h"
#include "video_text/hidden_names.h"

namespace app {

struct ChatHistoryEntry {
    std::string role, text;  // "user" or "agent"

    bool operator==(const ChatHistoryEntry&) const = default;
};
constexpr auto json_record(ChatHistoryEntry*) {
    using E = ChatHistoryEntry;
    using stage::json_member, stage::Required;
    return stage::json_members("ChatHistoryEntry", json_member<&E::role>("role", Required),
                               json_member<&E::text>("text", Required));
}
// Returns the last ten messages from a page's list, and ignores invalid ones.
std::vector<ChatHistoryEntry> read_chat_history(std::span<const stage::JsonValue> messages);
// Returns up to `most` messages, which are the ones that still matter for an answer.
std::span<const ChatHistoryEntry> latest_messages(std::span<const ChatHistoryEntry> history, size_t most = 8);
std::string_view last_text_of_role(std::span<const ChatHistoryEntry> messages, std::string_view role);
// Returns one line per message for a prompt, with up to `most_chars` characters of its text.
std::string format_chat_history(std::span<const ChatHistoryEntry> history, std::string_view user_label,
                                size_t most_chars);

// "…" marks the part that was cut off.
std::string cut_with_ellipsis(std::string_view text, size_t most_chars);

// A question that is ready to be answered.
struct ChatQuestion {
    App& app;
    // identifies the answer for the page; nothing: it wants no progress messages
    std::optional<std::string> stream;
    std::string text;  // for the model, with what is known about the user
    std::vector<ChatHistoryEntry> history;
    Vector vector;
    HiddenNameFilter hidden_names;
    std::string search = {};  // the text for searches; `vector` is its meaning
};

// Sends "video-chat-step", which describes the current step of an answer.
void emit_chat_step(App& app, const std::optional<std::string>& stream, std::string_view text);

}  // namespace app
