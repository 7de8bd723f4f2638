// What all roads of the library's chat share: a question with what was said before it, and how its asker
// hears that something happens.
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
// The last ten messages of a page's list; what isn't one is passed over.
std::vector<ChatHistoryEntry> read_chat_history(std::span<const stage::JsonValue> messages);
// At most so many of them: what an answer still has to do with.
std::span<const ChatHistoryEntry> latest_messages(std::span<const ChatHistoryEntry> history, size_t most = 8);
std::string_view last_text_of_role(std::span<const ChatHistoryEntry> messages, std::string_view role);
// A line for each, as a prompt shows them, with so many characters at most of its text.
std::string format_chat_history(std::span<const ChatHistoryEntry> history, std::string_view user_label,
                                size_t most_chars);

// "…" stands for what is missing.
std::string cut_with_ellipsis(std::string_view text, size_t most_chars);

// A question that was understood, for whoever answers it.
struct ChatQuestion {
    App& app;
    std::optional<std::string> stream;  // by which the page knows its answer; none: it wants no news of it
    std::string text;                   // as the model gets it, with what is known of the asker
    std::vector<ChatHistoryEntry> history;
    Vector vector;
    HiddenNameFilter hidden_names;
    std::string search = {};  // what is looked for, which `vector` means
};

// "video-chat-step": what is being done for an answer.
void emit_chat_step(App& app, const std::optional<std::string>& stream, std::string_view text);

}  // namespace app
