/*
 * Keeps local copies of the back end's servers and their notes, so that they can be found without
 * it. Definitions are refreshed when the list is fetched, and a lookup falls back to the copy if
 * the request fails. Notes are fetched only when none are stored here.
 */
#include "video_chat/knowledge/server.h"

#include <algorithm>
#include <iostream>

#include "backend/servers.h"
#include "base/json/member.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "command/page_requests.h"

namespace app {

using namespace stage;

namespace {

// ---- Definitions

VideoAnswer<void> keep_server(Database& database, const JsonValue& server) {
    const std::string slug(text_at(server, {"slug"})), public_id(text_at(server, {"public_id"}));
    // A name can be given to another server, to which the stored notes don't belong.
    TRY(query_videos(database,
                     "DELETE FROM local_knowledge WHERE mcp = ?1 AND ?2 <> '' AND EXISTS (SELECT 1 FROM "
                     "local_mcps WHERE slug = ?1 AND public_id NOT IN ('', ?2))",
                     {slug, public_id}));
    // This must come after the deletion, which compares the new public ID with the stored one. If
    // a slug was stored with ID p1 and now comes with p2, its notes go; if either ID is empty,
    // they stay.
    TRY(query_videos(
        database,
        "INSERT INTO local_mcps (slug, public_id, data, at) VALUES (?1, ?2, ?3, ?4) ON "
        "CONFLICT(slug) DO UPDATE SET public_id = excluded.public_id, data = excluded.data, at = "
        "excluded.at",
        {slug, public_id, json_text(server), int64_t(unix_time_ms())}));
    return {};
}

// A failed query or an unreadable copy counts as not found; only failing to open the database is
// an error.
VideoAnswer<std::optional<JsonValue>> find_kept_server(const std::string& mcp) {
    Database database = TRY(open_main_db());
    const auto rows =
        query_videos(database, "SELECT data FROM local_mcps WHERE slug = ?1 OR public_id = ?1", {mcp});
    std::string text;
    if (!rows || rows->empty() || !read_row(rows->front(), text)) return std::nullopt;
    auto server = parse_json(text);
    return server ? std::optional(*std::move(server)) : std::nullopt;
}

// ---- Notes

std::vector<KnowledgeNote> finished_notes(const JsonValue& answer) {
    std::vector<KnowledgeNote> notes;
    // Other states give an empty list, so that unfinished knowledge isn't stored.
    if (text_at(answer, {"state"}) != "ready") return notes;
    for (const JsonValue& note : list_at(answer, {"notes"})) {
        const auto text = [&](const char* member) { return std::string(text_at(note, {member})); };
        // Fetched notes get no `refs` or `questions`.
        if (text("status") == "done" && !is_all_white_space(text("body")))
            notes.push_back({text("kind"), text("title"), text("about"), text("body")});
    }
    return notes;
}

VideoAnswer<void> fetch_notes(App& app, const std::string& slug) {
    // The slug becomes part of the path, so it is checked first.
    TRY(check_mcp_slug(slug));
    const std::vector<KnowledgeNote> notes =
        finished_notes(TRY(call_backend_json(app, "GET", fill("/v1/video-mcp/servers/{}/knowledge", slug))));
    // Without a topic note nothing is stored, so the next call of get_server_notes asks again.
    if (std::ranges::find(notes, "note", &KnowledgeNote::kind) == notes.end()) return {};
    return store_local_knowledge(slug, notes);
}

VideoAnswer<std::vector<StoredKnowledgeNote>> read_notes(const std::string& slug) {
    Database database = TRY(open_main_db());
    return read_local_knowledge(database, slug);
}

}  // namespace

VideoAnswer<void> keep_mcp_servers(const JsonValue::Array& servers) {
    Database database = TRY(open_main_db());
    for (const JsonValue& server : servers) TRY(keep_server(database, server));
    return {};
}

VideoAnswer<std::optional<JsonValue>> find_mcp_server(App& app, const std::string& mcp) {
    const auto answer = call_backend_json(app, "GET", "/v1/video-mcp/servers");
    if (!answer) return find_kept_server(mcp);
    const JsonValue::Array& servers = list_at(*answer, {"servers"});
    TRY(keep_mcp_servers(servers));
    for (const JsonValue& server : servers) {
        if (text_at(server, {"public_id"}) == mcp || text_at(server, {"slug"}) == mcp) return server;
    }
    // An answer without the server isn't a failure, so a stored copy isn't used in its place.
    return std::nullopt;
}

std::vector<std::string> server_hidden_names(const JsonValue& server) {
    return texts_at(server, {"hide_names"});
}

VideoAnswer<std::vector<StoredKnowledgeNote>> get_server_notes(App& app, const std::string& slug) {
    auto notes = TRY(read_notes(slug));
    if (!notes.empty()) return notes;
    // A failure is only logged, and the caller then gets what is stored here.
    if (const auto fetched = fetch_notes(app, slug); !fetched)
        std::cerr << fill("서버의 지식을 가져오지 못했어요 ({}): {}\n", slug, fetched.error());
    // Reads the notes back, since fetch_notes doesn't return them and their vectors are made while
    // storing.
    return read_notes(slug);
}

}  // namespace app
