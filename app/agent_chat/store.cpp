/*
 * Keeps conversations in the main database and finds the folders for their files. A conversation
 * is saved whole, as one JSON body, while the events of an answer that is still running lie in a
 * table of their own. save_agent_chat deletes those once the body holds the finished answer; until
 * then, load_agent_chat adds them to the body, so that a page can show an answer from its middle.
 * Each function that reads or changes chats opens its own connection, which also creates the
 * tables.
 */
#include "agent_chat/store.h"

#include <algorithm>

#include "agents/command.h"
#include "base/json/fault.h"
#include "base/json/member.h"
#include "base/sha256.h"
#include "base/text/unicode.h"
#include "command/page_requests.h"
#include "system/tools.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

// Runs each time the database is opened, so each statement must do nothing if its table or index
// exists. A column added here doesn't reach a table that is already there. The index serves
// load_agent_chat, which picks one run of a chat in the order of seq.
constexpr const char* tables = R"(CREATE TABLE IF NOT EXISTS agent_chats (
            id TEXT PRIMARY KEY, title TEXT NOT NULL, body TEXT NOT NULL, updated_at INTEGER NOT NULL
        );
        CREATE TABLE IF NOT EXISTS agent_chat_events (
            seq INTEGER PRIMARY KEY, chat TEXT NOT NULL REFERENCES agent_chats(id) ON DELETE CASCADE,
            run TEXT NOT NULL, event TEXT NOT NULL
        );
        CREATE INDEX IF NOT EXISTS agent_chat_by_run ON agent_chat_events(chat,run,seq);)";

// Earlier versions refused chats of a surface that they didn't know. Those belong to the design canvas.
constexpr std::string_view list_query = R"(
WITH chats AS (
  SELECT id, title, updated_at,
    CASE WHEN json_valid(body) THEN coalesce(
      json_extract(body, '$.surface'), json_extract(body, '$.session.surface'),
      CASE WHEN instr(json_extract(body, '$.messages[#-1].error'), 'unknown variant `design`') > 0
        THEN 'design' ELSE 'app' END)
    ELSE 'app' END AS surface
  FROM agent_chats)
SELECT id, title, updated_at, surface FROM chats
WHERE ?1 IS NULL OR surface = ?1 ORDER BY updated_at DESC LIMIT 60)";

Result<JsonValue, std::string> parse(const std::string& text) {
    auto value = parse_json(text);
    if (!value) return fail(message_at(value.error().message, json_place(text, value.error().end)));
    return *std::move(value);
}

// Returns the last message if an agent wrote it.
const JsonValue* last_answer(const JsonValue& body) {
    // The result points into body, so it is only valid as long as that lives and isn't changed.
    const JsonValue::Array& messages = list_at(body, {"messages"});
    return !messages.empty() && text_at(messages.back(), {"role"}) == "assistant" ? &messages.back()
                                                                                  : nullptr;
}

// Lists the names of the pictures that a conversation shows.
std::vector<std::string> pictures_of(const JsonValue& body) {
    std::vector<std::string> names;
    for (const JsonValue& message : list_at(body, {"messages"})) {
        for (const JsonValue& image : list_at(message, {"images"})) {
            // Only the last part of the path is kept, so "x/y/a.png" gives "a.png".
            // delete_agent_chat removes files by these names, and a whole path could lead it out
            // of the attachments folder; hence also the check for "..".
            const std::string name = fs::path(text_at(image, {"path"})).filename();
            if (!name.empty() && name != "." && name != ".." && is_utf8(name)) names.push_back(name);
        }
    }
    return names;
}

}  // namespace

Result<fs::path, std::string> agent_workspace_dir() {
    const fs::path workspace = TRY(app_data_dir()) / "agent/workspace";
    TRY(make_private_folder(workspace / "attachments"));
    return workspace;
}

fs::path agent_chat_folder(const fs::path& workspace, ChatSurface surface,
                           const std::optional<std::string>& chat) {
    // The App surface uses "workspace" and Design "design-workspace". A chat's ID may not be fit
    // for a file name, so its folder is called by the first 16 hex digits of its hash.
    // delete_agent_chat works out the same name again, so a change here would leave existing
    // folders behind.
    const std::string prefix = surface == ChatSurface::App ? "" : std::string(surface_name(surface)) + "-";
    const fs::path folder = workspace / (prefix + "workspace");
    return chat ? folder / digest_hex(sha256(*chat)).substr(0, 16) : folder;
}

Result<Database, std::string> open_agent_chat_db() {
    Database database = TRY(open_main_db());
    TRY(database.run(tables));
    return database;
}

Result<std::vector<ChatRow>, std::string> list_agent_chats(std::optional<ChatSurface> surface) {
    Database database = TRY(open_agent_chat_db());
    // Null turns the filter off and lists all surfaces. A body that names no surface counts by
    // that of its session, and one that isn't valid JSON counts as "app".
    const SqlValue wanted = surface ? SqlValue(std::string(surface_name(*surface))) : SqlValue();
    std::vector<ChatRow> chats;
    for (SqlRow& row : TRY(database.query(list_query, {wanted}))) {
        const auto text = [&](size_t column) {
            const auto* value = std::get_if<std::string>(&row[column]);
            return value ? *value : std::string();
        };
        const auto* time = std::get_if<int64_t>(&row[2]);
        chats.push_back({text(0), text(1), time ? *time : 0, text(3)});
    }
    return chats;
}

Result<void, std::string> save_agent_chat(const std::string& id, const std::string& title,
                                          const JsonValue& body) {
    Database database = TRY(open_agent_chat_db());
    const std::string text = json_text(body);
    // The finished answer and the removal of its events take effect together. Otherwise a failure
    // between them could leave a chat with neither.
    Transaction transaction = TRY(Transaction::begin(database));
    TRY(
        database.query("INSERT INTO agent_chats (id, title, body, updated_at) VALUES (?1, ?2, ?3, ?4) "
                       "ON CONFLICT(id) DO UPDATE SET title = ?2, body = ?3, updated_at = ?4",
                       {id, title, text, int64_t(unix_time_ms())}));
    const JsonValue* answer = last_answer(body);
    // Any status but "running" counts as over, so an answer that failed or was stopped loses its
    // stored events too.
    const bool is_over = answer && text_at(*answer, {"status"}) != "running";
    // An answer's message has the ID of the run that wrote it.
    const auto* run = is_over ? json_at<std::string>(*answer, {"id"}) : nullptr;
    if (run) TRY(database.query("DELETE FROM agent_chat_events WHERE chat=?1 AND run=?2", {id, *run}));
    return transaction.commit();
}

Result<void, std::string> delete_agent_chat(const std::string& id) {
    // Filled inside the transaction but used only after its commit. If the database fails, the
    // chat remains and so do its pictures.
    std::vector<std::string> unused;
    {
        Database database = TRY(open_agent_chat_db());
        Transaction transaction = TRY(Transaction::begin(database));
        const auto rows = TRY(database.query("SELECT body FROM agent_chats WHERE id = ?1", {id}));
        TRY(database.query("DELETE FROM agent_chat_events WHERE chat = ?1", {id}));
        TRY(database.query("DELETE FROM agent_chats WHERE id = ?1", {id}));
        const auto* text = rows.empty() ? nullptr : std::get_if<std::string>(&rows[0][0]);
        // A body that can't be parsed doesn't prevent the deletion; its pictures just aren't
        // known.
        const auto body = text ? parse_json(*text) : JsonValue();
        if (body) unused = pictures_of(*body);
        // Asked after the chat's own row is gone, because its body would match otherwise. The name
        // is looked for anywhere in the other bodies, so "a.png" is also kept for the sake of
        // "aa.png": a file too many stays rather than one that is still shown.
        for (auto name = unused.begin(); name != unused.end();) {
            const auto found = TRY(database.query(
                "SELECT EXISTS(SELECT 1 FROM agent_chats WHERE instr(body, ?1) > 0)", {*name}));
            name = found[0][0] == SqlValue(int64_t(0)) ? name + 1 : unused.erase(name);
        }
        TRY(transaction.commit());
    }
    const fs::path workspace = TRY(agent_workspace_dir());
    std::error_code ignored;
    for (const std::string& name : unused) fs::remove(workspace / "attachments" / name, ignored);
    // The chat's surface isn't looked up, so its folder is removed from each of them. The cast
    // needs chat_surface_names to be in the order of the enum.
    for (size_t surface = 0; surface < std::size(chat_surface_names); ++surface) {
        fs::remove_all(agent_chat_folder(workspace, ChatSurface(surface), id), ignored);
    }
    return {};
}

Result<std::string, std::string> load_agent_chat(const std::string& id,
                                                 std::span<const std::string> running) {
    Database database = TRY(open_agent_chat_db());
    // Without a transaction, the page could save the answer between two queries, which deletes its events. It
    // ends with the connection.
    TRY(database.run("BEGIN DEFERRED"));
    const auto rows = TRY(database.query("SELECT body FROM agent_chats WHERE id=?1", {id}));
    // An unknown chat isn't an error: the page gets the JSON value null.
    if (rows.empty()) return std::string("null");
    const std::string& text = std::get<std::string>(rows[0][0]);
    JsonValue body = TRY(parse(text));
    const JsonValue* answer = last_answer(body);
    // A finished conversation goes out just as it was saved, without being written anew.
    if (!answer || text_at(*answer, {"status"}) != "running") return text;
    const auto* run = json_at<std::string>(*answer, {"id"});
    if (!run) return fail(std::string("저장된 대화의 실행 번호가 없습니다."));

    JsonValue::Array events;
    const auto stored = TRY(database.query(
        "SELECT seq,event FROM agent_chat_events WHERE chat=?1 AND run=?2 ORDER BY seq", {id, *run}));
    for (const SqlRow& row : stored) {
        JsonValue event = TRY(parse(std::get<std::string>(row[1])));
        // The number comes from the row, and not from the text of the event.
        if (auto* members = event.get<JsonValue::Object>()) (*members)["seq"] = std::get<int64_t>(row[0]);
        events.push_back(std::move(event));
    }
    // False if the body still says "running" but the caller doesn't list the run, for example
    // because the app was closed during the answer. run points into body, so it is used here for
    // the last time, before members are added to that.
    const bool active = std::ranges::find(running, *run) != running.end();
    // Body must be an object at this point, because last_answer found messages in it.
    auto& members = *body.get<JsonValue::Object>();
    members["active"] = active;
    members["events"] = std::move(events);
    return json_text(body);
}

}  // namespace app
