#include "video_chat/talk.h"

#include "base/json/member.h"
#include "base/message.h"
#include "base/unicode.h"

namespace app {

using namespace stage;

constexpr size_t most_messages = 10;
// The back end refuses longer ones.
constexpr size_t most_message_chars = 3900;

std::vector<ChatHistoryEntry> read_chat_history(std::span<const JsonValue> messages) {
    std::vector<ChatHistoryEntry> history;
    for (const JsonValue& message : messages) {
        const std::string_view role = text_at(message, {"role"}), text = text_at(message, {"text"});
        if ((role == "user" || role == "agent") && !is_all_white_space(text))
            history.push_back({std::string(role), std::string(truncate_chars(text, most_message_chars))});
    }
    if (history.size() > most_messages) history.erase(history.begin(), history.end() - most_messages);
    return history;
}

std::string format_chat_history(std::span<const ChatHistoryEntry> history, std::string_view user_label,
                                size_t most_chars) {
    if (history.empty()) return "없음";
    std::string lines;
    for (const ChatHistoryEntry& entry : history) {
        if (!lines.empty()) lines += '\n';
        lines += stage::fill("{}: {}", entry.role == "user" ? user_label : "나",
                             cut_with_ellipsis(entry.text, most_chars));
    }
    return lines;
}

std::string cut_with_ellipsis(std::string_view text, size_t most_chars) {
    const std::string_view kept = truncate_chars(text, most_chars);
    return std::string(kept) + (kept.size() < text.size() ? "…" : "");
}

void emit_chat_step(App& app, const std::optional<std::string>& stream, std::string_view text) {
    if (stream)
        app.events.emit("video-chat-step",
                        json_text(JsonValue::Object{{"id", *stream}, {"text", std::string(text)}}));
}

}  // namespace app
