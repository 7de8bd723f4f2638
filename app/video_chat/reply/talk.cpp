/*
 * Prepares the earlier conversation for a model and reports progress to the page.
 * read_chat_history turns the page's JSON into entries that have one of two roles and some text;
 * the other functions take such entries and select or format them. latest_messages and
 * last_text_of_role return views into the caller's entries, which must outlive them.
 */
#include "video_chat/reply/talk.h"

#include <algorithm>

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/unicode.h"

namespace app {

using namespace stage;

constexpr size_t most_messages = 10;
// The back end refuses longer messages.
constexpr size_t most_message_chars = 3900;

std::vector<ChatHistoryEntry> read_chat_history(std::span<const JsonValue> messages) {
    std::vector<ChatHistoryEntry> history;
    for (const JsonValue& message : messages) {
        const std::string_view role = text_at(message, {"role"}), text = text_at(message, {"text"});
        if ((role == "user" || role == "agent") && !is_all_white_space(text))
            history.push_back({std::string(role), std::string(truncate_chars(text, most_message_chars))});
    }
    // Counts only the valid messages, so that invalid ones don't use up places: of 12 valid ones
    // the first two go. Without the check, a shorter list would give an iterator before its
    // beginning.
    if (history.size() > most_messages) history.erase(history.begin(), history.end() - most_messages);
    return history;
}

std::span<const ChatHistoryEntry> latest_messages(std::span<const ChatHistoryEntry> history, size_t most) {
    // A span's last() must not be asked for more elements than there are.
    return history.last(std::min(history.size(), most));
}

std::string_view last_text_of_role(std::span<const ChatHistoryEntry> messages, std::string_view role) {
    // The index is checked before it is lowered, because an unsigned one can't go below zero. An
    // empty list ends the loop at once.
    for (size_t i = messages.size(); i-- > 0;) {
        if (messages[i].role == role) return messages[i].text;
    }
    return {};
}

std::string format_chat_history(std::span<const ChatHistoryEntry> history, std::string_view user_label,
                                size_t most_chars) {
    if (history.empty()) return "없음";
    std::string lines;
    for (const ChatHistoryEntry& entry : history) {
        if (!lines.empty()) lines += '\n';
        // Every role except "user" is labelled "나", which is the model's own side of the
        // conversation.
        lines += stage::fill("{}: {}", entry.role == "user" ? user_label : "나",
                             cut_with_ellipsis(entry.text, most_chars));
    }
    return lines;
}

std::string cut_with_ellipsis(std::string_view text, size_t most_chars) {
    const std::string_view kept = truncate_chars(text, most_chars);
    // The kept text is a prefix, so comparing bytes is enough to see whether something was cut. A
    // cut text has one character more than `most_chars`.
    return std::string(kept) + (kept.size() < text.size() ? "…" : "");
}

void emit_chat_step(App& app, const std::optional<std::string>& stream, std::string_view text) {
    if (stream)
        app.events.emit("video-chat-step",
                        json_text(JsonValue::Object{{"id", *stream}, {"text", std::string(text)}}));
}

}  // namespace app
