// Saves scenes and decides which of them are kept as versions.
#include "base/sha256.h"
#include "command/page_requests.h"
#include "editor_projects/projects.h"
#include "editor_projects/tables.h"
#include "media/server.h"
#include "system/sql_row.h"

namespace app {

using namespace stage;

namespace {

// Versions that the user asked for and those with a label count as well.
constexpr int64_t kept_versions = 60;          // per project
constexpr int64_t version_interval = 180'000;  // ms between automatic ones
constexpr const char* agent_label = "AI 작업 전";

// The hash has to be that of the text, since scenes are compared with versions by the hash alone.
struct Version {
    std::string text, hash;
    bool manual = false;
    int64_t created_at = 0;
    std::string label = {};
};

std::string text_hash(std::string_view text) {
    return digest_hex(sha256(text));
}

ProjectAnswer<void> insert_editor_version(Database& database, const std::string& project,
                                          const Version& version) {
    TRY(database.query(
        "INSERT INTO editor_versions (project_id, spec_json, hash, manual, created_at, label) "
        "VALUES (?1, ?2, ?3, ?4, ?5, ?6)",
        {project, version.text, version.hash, int64_t(version.manual), version.created_at, version.label}));
    return {};
}

// Goes by id and not by time, so a clock that was set back can't make a new version look like the
// oldest. With 61 versions, the one with the lowest id is deleted.
ProjectAnswer<void> prune_editor_versions(Database& database, const std::string& project) {
    TRY(
        database.query("DELETE FROM editor_versions WHERE project_id = ?1 AND id NOT IN (SELECT id FROM "
                       "editor_versions WHERE project_id = ?1 ORDER BY id DESC LIMIT ?2)",
                       {project, kept_versions}));
    return {};
}

struct NewestVersion {
    int64_t id = 0, created_at = 0;
    std::string hash;
};
ProjectAnswer<std::optional<NewestVersion>> newest_version(Database& database, const std::string& project) {
    const auto rows =
        TRY(database.query("SELECT id, created_at, hash FROM editor_versions WHERE project_id = "
                           "?1 ORDER BY id DESC LIMIT 1",
                           {project}));
    NewestVersion newest;
    if (rows.empty() || !read_columns(rows[0], newest.id, newest.created_at, newest.hash))
        return std::nullopt;
    return newest;
}

}  // namespace

ProjectAnswer<SavedProject> save_editor_project(Database& database, const std::string& id,
                                                const JsonValue& scene, bool manual, int64_t now) {
    const std::string text = json_text(scene), hash = text_hash(text);
    Transaction transaction = TRY(Transaction::begin(database));
    const auto stored = TRY(read_composition_text(database, id));
    // Without a stored scene this is true as well, so a first save counts as a change.
    SavedProject saved = {.changed = stored != text};
    // Runs before anything is written, so an automatic save leaves an unreadable scene as it was.
    // A save by the user skips the check and can replace it.
    if (stored && saved.changed && !manual) TRY(check_stored_composition(*stored));

    const auto newest = TRY(newest_version(database, id));
    // Something else stored this scene without a version, and it would be lost below. It is dated
    // one millisecond earlier than the new one.
    if (stored && saved.changed && !newest) {
        TRY(insert_editor_version(database, id, {*stored, text_hash(*stored), false, now - 1}));
    }
    // `newest` was read before the insert above, so the new scene gets its version too. After a
    // version at 1000, the next automatic one is possible at 181000. This doesn't depend on
    // `changed`: a scene stored in between without a version can still get one when it is saved
    // again.
    if (!newest || (newest->hash != hash && (manual || now - newest->created_at >= version_interval))) {
        TRY(insert_editor_version(database, id, {text, hash, manual, now}));
        TRY(prune_editor_versions(database, id));
    }
    if (saved.changed) {
        TRY(write_composition_text(database, id, text, now));
        // Clips in this scene use these media again, for example after an undo. Only media of the
        // same project are listed again.
        for (const SqlRow& row : TRY(database.query(
                 "DELETE FROM editor_media_hidden WHERE instr(?1, id) AND id IN (SELECT id FROM editor_media "
                 "WHERE project_id = ?2) RETURNING id",
                 {text, id}))) {
            read_columns(row, saved.media.emplace_back());
        }
    }
    TRY(transaction.commit());
    return saved;
}

ProjectAnswer<void> save_later_composition(const std::string& id, const JsonValue& scene, int64_t at) {
    Database database = TRY(open_editor_versions_db());
    // A deleted project has no row and so isn't brought back. A scene saved at the same
    // millisecond or later isn't older either, and stays.
    const auto older = TRY(
        database.query("SELECT 1 FROM foundry_compositions WHERE job_id = ?1 AND updated_at < ?2", {id, at}));
    // Counts as an automatic save at the time of the report, so the three-minute rule and the
    // check of the stored scene apply.
    if (!older.empty()) TRY(save_editor_project(database, id, scene, false, at));
    return {};
}

ProjectAnswer<void> snapshot_editor_version(const std::string& id, const JsonValue& scene) {
    if (!is_store_id(id) || !has_tracks(scene)) return fail("남길 수 없는 내용이에요");
    Database database = TRY(open_editor_versions_db());
    const std::string text = json_text(scene), hash = text_hash(text);
    Transaction transaction = TRY(Transaction::begin(database));
    const auto newest = TRY(newest_version(database, id));
    // The scene is the newest version already, so that one only gets the label and keeps its time.
    // A second copy would use up one of the kept versions.
    if (newest && newest->hash == hash) {
        TRY(database.query("UPDATE editor_versions SET label = ?2 WHERE id = ?1", {newest->id, agent_label}));
    } else {
        TRY(insert_editor_version(database, id, {text, hash, false, int64_t(unix_time_ms()), agent_label}));
    }
    TRY(prune_editor_versions(database, id));
    return transaction.commit();
}

ProjectAnswer<void> snapshot_foundry_composition(const std::string& id) {
    Database database = TRY(open_editor_versions_db());
    const auto text = TRY(read_composition_text(database, id));
    // No scene and one that isn't JSON are treated alike: there is nothing to keep, and the caller
    // goes on without an error. The fault itself is never shown. A scene that parses but has no
    // tracks is still refused by snapshot_editor_version.
    const auto scene = text ? parse_json(*text) : fail(JsonFault());
    return scene ? snapshot_editor_version(id, *scene) : ProjectAnswer<void>();
}

}  // namespace app
