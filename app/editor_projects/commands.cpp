/*
 * Answers the requests of pages about projects, their versions, single scenes and modules. The
 * project commands check ids and scenes themselves and open the database anew on each call, while
 * the foundry commands pass straight on to functions that do both. Faults travel up through TRY
 * and become the answer. Saving a project announces media only after the save has succeeded, and
 * deleting one hides its media in the same transaction before unused media are removed.
 */
#include "editor_projects/commands.h"

#include "base/message.h"
#include "command/page_requests.h"
#include "editor_projects/modules.h"
#include "editor_projects/tables.h"
#include "media/library.h"
#include "media/server.h"
#include "system/sql_row.h"
#include "system/workers.h"

namespace app {

using namespace stage;

namespace {

// ---- Projects

constexpr std::string_view project_prefix = "proj_";

// Versions are kept in a table of their own, so an id can be gone from the compositions and still
// have a history. A new project with that id would take over those versions.
ProjectAnswer<std::string> free_project_id(Database& database) {
    for (;;) {
        std::string id = fill("{}{}", project_prefix, unique_ms());
        const auto taken =
            TRY(database.query("SELECT 1 FROM foundry_compositions WHERE job_id = ?1 UNION ALL "
                               "SELECT 1 FROM editor_versions WHERE project_id = ?1 LIMIT 1",
                               {id}));
        if (taken.empty()) return id;
    }
}

Answer<std::string> editor_project_create(Caller&, JsonValue scene) {
    // Also guarantees that the scene is an object, which the assignment of job_id below relies on.
    if (!has_tracks(scene)) return fail("프로젝트 내용이 올바르지 않아요");
    Database database = TRY(open_editor_versions_db());
    const std::string id = TRY(free_project_id(database));
    (*scene.get<JsonValue::Object>())["job_id"] = id;
    // The scene already holds its new id here, so a scene copied from another project isn't stored
    // under the old one. The `true` marks this save as manual.
    TRY(save_editor_project(database, id, scene, true, int64_t(unix_time_ms())));
    return id;
}

Answer<bool> editor_project_save(Caller& caller, const std::string& id, const JsonValue& scene, bool manual) {
    if (!is_store_id(id) || !has_tracks(scene)) return fail("저장할 수 없는 프로젝트예요");
    Database database = TRY(open_editor_versions_db());
    const SavedProject saved = TRY(save_editor_project(database, id, scene, manual, int64_t(unix_time_ms())));
    // Comes after the save, so that a page that reacts to the event finds the project stored.
    for (const std::string& media : saved.media)
        caller.app.events.emit("editor-media://ready", json_text(media));
    return saved.changed;
}

struct EditorProjectInfo {
    std::string id, title;
    int64_t updated_at = 0;
};
constexpr auto json_record(EditorProjectInfo*) {
    return json_members("EditorProjectInfo", json_member<&EditorProjectInfo::id>("id", Required),
                        json_member<&EditorProjectInfo::title>("title", Required),
                        json_member<&EditorProjectInfo::updated_at>("updated_at", Required));
}

// With `videos`, also lists films that were made from a video of the library. They have the id of that video
// and can't be deleted here.
Answer<std::vector<EditorProjectInfo>> editor_project_list(Caller&, const std::optional<bool>& videos) {
    Database database = TRY(open_editor_versions_db());
    std::vector<EditorProjectInfo> projects;
    // The underscore is escaped because LIKE takes it for any character, and 'projects' would
    // match too. CASE keeps json_extract away from broken text, which would make the whole query
    // fail. A broken project is thus still listed, with a substitute title, and can be deleted.
    // Films from videos need valid JSON and at least one track.
    for (const SqlRow& row :
         TRY(database.query("SELECT job_id, CASE WHEN json_valid(spec_json) "
                            "THEN substr(COALESCE(json_extract(spec_json, '$.title'), ''), 1, 500) "
                            "ELSE '열 수 없는 프로젝트' END, updated_at FROM foundry_compositions "
                            "WHERE job_id = '__blank__' OR job_id LIKE 'proj\\_%' ESCAPE '\\' OR (?1 AND "
                            "json_valid(spec_json) "
                            "AND json_array_length(spec_json, '$.tracks') > 0) ORDER BY updated_at DESC",
                            {videos.value_or(false) ? 1 : 0}))) {
        EditorProjectInfo project;
        if (read_columns(row, project.id, project.title, project.updated_at)) projects.push_back(project);
    }
    return projects;
}

Answer<void> editor_project_delete(Caller&, const std::string& id) {
    // Refuses films made from videos and also '__blank__', which editor_project_list shows
    // although it lacks the prefix.
    if (!is_store_id(id) || !id.starts_with(project_prefix))
        return fail("이 프로젝트는 여기서 지울 수 없어요");
    Database database = TRY(open_editor_versions_db());
    // The scene, its versions and the marks on its media change together or not at all.
    Transaction transaction = TRY(Transaction::begin(database));
    TRY(database.query("DELETE FROM foundry_compositions WHERE job_id = ?1", {id}));
    TRY(database.query("DELETE FROM editor_versions WHERE project_id = ?1", {id}));
    // Only marks the media as hidden. Those that are marked already are passed over by OR IGNORE.
    TRY(database.query(
        "INSERT OR IGNORE INTO editor_media_hidden SELECT id FROM editor_media WHERE project_id = ?1", {id}));
    TRY(transaction.commit());
    // Runs after the commit, when the versions no longer exist. If it fails, the command reports a
    // fault although the project is already deleted.
    TRY(remove_unused_media(id));
    return {};
}

// ---- Versions

struct EditorVersionInfo {
    int64_t id = 0, at = 0;
    bool manual = false;
    std::string label;
    // `clips` receives the number of entries in the scene's `tracks`. Both are 0 if the scene
    // lacks the member.
    int64_t clips = 0, total_frames = 0;
};
constexpr auto json_record(EditorVersionInfo*) {
    return json_members("EditorVersionInfo", json_member<&EditorVersionInfo::id>("id", Required),
                        json_member<&EditorVersionInfo::at>("at", Required),
                        json_member<&EditorVersionInfo::manual>("manual", Required),
                        json_member<&EditorVersionInfo::label>("label", Required),
                        json_member<&EditorVersionInfo::clips>("clips", Required),
                        json_member<&EditorVersionInfo::total_frames>("total_frames", Required));
}

Answer<std::vector<EditorVersionInfo>> editor_version_list(Caller&, const std::string& id) {
    Database database = TRY(open_editor_versions_db());
    std::vector<EditorVersionInfo> versions;
    // Versions with invalid JSON are left out, because the JSON functions would raise an error on
    // them. The highest id comes first.
    for (const SqlRow& row : TRY(database.query(
             "SELECT id, created_at, manual, COALESCE(json_array_length(spec_json, '$.tracks'), 0), "
             "COALESCE(json_extract(spec_json, '$.total_frames'), 0), label "
             "FROM editor_versions WHERE project_id = ?1 AND json_valid(spec_json) ORDER BY id DESC",
             {id}))) {
        EditorVersionInfo v;
        // The order follows the SELECT, where the label is last, and not the struct.
        if (read_columns(row, v.id, v.at, v.manual, v.clips, v.total_frames, v.label)) versions.push_back(v);
    }
    return versions;
}

// The number alone identifies a version, so no project is checked.
Answer<JsonValue> editor_version_load(Caller&, int64_t version) {
    Database database = TRY(open_editor_versions_db());
    const auto rows = TRY(database.query("SELECT spec_json FROM editor_versions WHERE id = ?1", {version}));
    std::string text;
    if (rows.empty() || !read_columns(rows[0], text)) return fail("Query returned no rows");
    return TRY(read_project_json(text));
}

// ---- Single scenes and modules

Answer<std::optional<JsonValue>> foundry_get_composition(Caller&, const std::string& id) {
    // An id with nothing stored gives an empty answer, while a stored scene that can't be read is
    // a fault.
    return TRY(load_foundry_composition(id));
}

Answer<void> foundry_save_composition(Caller&, const std::string& id, const JsonValue& scene) {
    TRY(store_foundry_composition(id, scene));
    return {};
}

Answer<JsonValue::Array> foundry_list_modules(Caller&) {
    return TRY(load_foundry_modules());
}

Answer<JsonValue> foundry_save_module(Caller&, const JsonValue& module) {
    // Answers with the module as it was stored, including the id and times it was given.
    return TRY(save_foundry_module_and_reload(module));
}

Answer<JsonValue> foundry_former_code(Caller&, const std::string& id) {
    // Answers null if no former code is kept or the module doesn't exist.
    return TRY(former_module_code(id));
}

Answer<void> foundry_delete_module(Caller&, const std::string& id) {
    TRY(remove_foundry_module(id));
    return {};
}

// The quoted template arguments are the member names that pages send, in the order of the
// parameters. Some differ from the names in C++, such as "jobId" for `id`, so renaming a parameter
// changes nothing for pages, but changing the text does.
constexpr CommandRow rows[] = {
    row<editor_project_create, "spec">("editor_project_create"),
    row<editor_project_save, "id", "spec", "manual">("editor_project_save"),
    row<editor_project_list, "videos">("editor_project_list"),
    row<editor_project_delete, "id">("editor_project_delete"),
    row<editor_version_list, "id">("editor_version_list"),
    row<editor_version_load, "version">("editor_version_load"),
    row<foundry_get_composition, "jobId">("foundry_get_composition"),
    row<foundry_save_composition, "jobId", "spec">("foundry_save_composition"),
    row<foundry_list_modules>("foundry_list_modules"),
    row<foundry_save_module, "module">("foundry_save_module"),
    row<foundry_former_code, "id">("foundry_former_code"),
    row<foundry_delete_module, "id">("foundry_delete_module"),
};

}  // namespace

// The span only refers to the table, which lives as long as the program.
const std::span<const CommandRow> editor_project_commands = rows;

// The clean-up runs on a worker so that starting doesn't wait for it. Its result is dropped, and a
// failure there doesn't stop the start.
const FolderLife editor_projects_life = {.start = [](App&) -> Result<void, std::string> {
    run_on_worker([] { (void)remove_unused_media(); });
    return {};
}};

}  // namespace app
