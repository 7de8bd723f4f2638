/*
 * Stores chat messages in the table local_chat and reads them back. Each function opens the
 * database itself and passes its errors on. Lists and extra values are kept as JSON text: writing
 * makes sure that `extra` is an object, and reading replaces whatever can't be used with an empty
 * value. Room names are trimmed on both ways, so spaces around a name don't make another room.
 */
#include "video_chat/rooms.h"

#include <algorithm>

#include "base/json/member.h"
#include "base/text/unicode.h"

namespace app {

using namespace stage;

namespace {

// Unreadable values come from earlier versions. They must not make the whole room fail.
JsonValue stored_json(const std::string& text) {
    return parse_json(text).value_or(JsonValue());
}

std::vector<std::string> stored_lines(const std::string& text) {
    return texts_at(stored_json(text), {});
}

// Everything except objects is ignored.
std::string object_text(const JsonValue& value) {
    // Keeps the rule that the column holds an object, whatever the caller passes.
    return value.get<JsonValue::Object>() ? json_text(value) : "{}";
}

}  // namespace

VideoAnswer<std::vector<ChatMessage>> read_chat_room(std::string_view room, std::optional<int64_t> limit) {
    Database database = TRY(open_main_db());
    // The inner query takes the newest messages and the outer one puts them back in order. Without
    // a limit there are up to 500; -1 becomes 1, and 9000 becomes 5000.
    const auto rows = TRY(query_videos(
        database,
        "SELECT id, role, body, tools, mcp, created_at, extra FROM (SELECT * FROM local_chat WHERE room = ?1 "
        "ORDER BY id DESC LIMIT ?2) ORDER BY id",
        {std::string(trim_white_space(room)), std::clamp<int64_t>(limit.value_or(500), 1, 5000)}));
    std::vector<ChatMessage> messages;
    for (const SqlRow& row : rows) {
        ChatMessage& message = messages.emplace_back();
        std::string tools, extra;
        // The variables must be in the order of the selected columns.
        TRY(read_row(row, message.id, message.role, message.body, tools, message.mcp, message.created_at,
                     extra));
        message.tools = stored_lines(tools);
        JsonValue stored = stored_json(extra);
        // Otherwise `extra` keeps its default, an empty object.
        if (stored.get<JsonValue::Object>()) message.extra = std::move(stored);
    }
    return messages;
}

// Ignores message.id, as the database assigns one. The body is stored with its spaces; they only
// matter for the check that it isn't blank.
VideoAnswer<int64_t> log_chat_message(std::string_view room, const ChatMessage& message) {
    const std::string name(trim_white_space(room));
    const bool has_role = message.role == "user" || message.role == "agent";
    if (!has_role || name.empty() || is_all_white_space(message.body))
        return fail(std::string("적을 수 없는 대화예요"));
    JsonWriter tools;
    write_json(tools, message.tools);
    Database database = TRY(open_main_db());
    const auto rows = TRY(query_videos(
        database,
        "INSERT INTO local_chat (room, role, body, tools, mcp, created_at, extra) VALUES (?1, ?2, ?3, ?4, "
        "?5, ?6, ?7) RETURNING id",
        {name, message.role, message.body, tools.take(), message.mcp, message.created_at,
         object_text(message.extra)}));
    int64_t id = 0;
    // An INSERT of one row with RETURNING gives exactly one row, so front() is valid.
    TRY(read_row(rows.front(), id));
    return id;
}

// Replaces the whole object and doesn't merge it with the old one. Other values are refused here,
// while log_chat_message stores an empty object for them.
VideoAnswer<void> set_chat_extra(int64_t id, const JsonValue& extra) {
    if (!extra.get<JsonValue::Object>()) return fail(std::string("잘못된 값이에요"));
    Database database = TRY(open_main_db());
    // An unknown ID changes no row and is no error.
    TRY(query_videos(database, "UPDATE local_chat SET extra = ?2 WHERE id = ?1", {id, json_text(extra)}));
    return {};
}

}  // namespace app
