/*
 * Opens the program's database for scenes, versions, media and modules, and creates or extends
 * their tables on the way. Both open functions first create the tables that don't exist, then add
 * columns that older tables lack, since creating a table leaves an existing one as it is. The
 * table of scenes belongs to both, so either function can be called first. The functions for scene
 * texts work on a database opened this way and neither parse nor check the text.
 */
#include "editor_projects/tables.h"

#include "base/message.h"
#include "media/library.h"
#include "system/sql_row.h"

namespace app {

using namespace stage;

namespace {

constexpr std::string_view composition_table =
    "CREATE TABLE IF NOT EXISTS foundry_compositions ("
    "job_id TEXT PRIMARY KEY, spec_json TEXT NOT NULL, updated_at INTEGER NOT NULL DEFAULT 0);";
// Ids are never used twice, even after versions were deleted, so a higher id always means a later
// version.
constexpr std::string_view version_table =
    "CREATE TABLE IF NOT EXISTS editor_versions ("
    "id INTEGER PRIMARY KEY AUTOINCREMENT, project_id TEXT NOT NULL, spec_json TEXT NOT NULL, "
    "hash TEXT NOT NULL, manual INTEGER NOT NULL, created_at INTEGER NOT NULL, "
    "label TEXT NOT NULL DEFAULT '');"
    "CREATE INDEX IF NOT EXISTS editor_versions_project ON editor_versions(project_id, created_at);";
// The columns from format on are also in the list of ensure_foundry_schema. A new column has to be
// added in both places, or existing databases won't get it.
constexpr std::string_view module_table =
    "CREATE TABLE IF NOT EXISTS foundry_modules ("
    "id TEXT PRIMARY KEY, kind TEXT NOT NULL, title TEXT NOT NULL, description TEXT NOT NULL DEFAULT '', "
    "visual_trigger TEXT NOT NULL DEFAULT '', tags_json TEXT NOT NULL DEFAULT '[]', "
    "params_schema_json TEXT NOT NULL DEFAULT '[]', default_params_json TEXT NOT NULL DEFAULT '{}', "
    "code_js TEXT NOT NULL, source_job_id TEXT NOT NULL DEFAULT '', reuse_count INTEGER NOT NULL DEFAULT 0, "
    "created_at INTEGER NOT NULL DEFAULT 0, updated_at INTEGER NOT NULL DEFAULT 0, "
    "format TEXT NOT NULL DEFAULT '', html TEXT NOT NULL DEFAULT '', css TEXT NOT NULL DEFAULT '', "
    "js TEXT NOT NULL DEFAULT '', former_json TEXT NOT NULL DEFAULT '');";

using Names = std::initializer_list<std::string_view>;

// Returns views of the given names, so these must outlive the result. Literals do.
ProjectAnswer<std::vector<std::string_view>> missing_columns(Database& database, const std::string& table,
                                                             Names names) {
    std::vector<std::string_view> missing;
    for (std::string_view name : names) {
        const auto found = TRY(database.query("SELECT 1 FROM pragma_table_info(?1) WHERE name = ?2",
                                              {table, std::string(name)}));
        if (found.empty()) missing.push_back(name);
    }
    return missing;
}

// Adds columns that older databases lack.
ProjectAnswer<void> add_missing_columns(Database& database, const std::string& table, Names names) {
    // Usually nothing is missing, and no transaction is started.
    if (TRY(missing_columns(database, table, names)).empty()) return {};
    Transaction transaction = TRY(Transaction::begin(database));
    // Another thread may have added them in the meantime.
    for (std::string_view name : TRY(missing_columns(database, table, names))) {
        // Names can't be bound as parameters, so they are put into the text and must come from the
        // program itself. SQLite needs the default to add a NOT NULL column to a table, and
        // existing rows then read as an empty text.
        TRY(database.run(fill("ALTER TABLE {} ADD COLUMN {} TEXT NOT NULL DEFAULT ''", table, name)));
    }
    return transaction.commit();
}

ProjectAnswer<void> ensure_foundry_schema(Database& database) {
    // The table has to exist before columns can be added to it.
    TRY(database.run(fill("{}{}", module_table, composition_table)));
    return add_missing_columns(database, "foundry_modules", {"format", "html", "css", "js", "former_json"});
}

}  // namespace

ProjectAnswer<Database> open_editor_versions_db() {
    Database database = TRY(open_main_db());
    TRY(database.run(fill("{}{}{}", composition_table, version_table, editor_media_tables)));
    TRY(add_missing_columns(database, "editor_versions", {"label"}));
    return database;
}

ProjectAnswer<Database> open_foundry_db() {
    Database database = TRY(open_main_db());
    const auto ready = ensure_foundry_schema(database);
    if (!ready) return fail(fill("Foundry DB 초기화 실패: {}", ready.error()));
    return database;
}

// Returns nothing if there is no row, and also if its text can't be read from the column.
ProjectAnswer<std::optional<std::string>> read_composition_text(Database& database, const std::string& id) {
    const auto rows =
        TRY(database.query("SELECT spec_json FROM foundry_compositions WHERE job_id = ?1", {id}));
    std::string text;
    if (rows.empty() || !read_columns(rows[0], text)) return std::nullopt;
    return text;
}

// Keeps one row per id. An existing one gets the new text and time, even if that time is earlier
// than the stored one, so callers decide whether a scene may be replaced.
ProjectAnswer<void> write_composition_text(Database& database, const std::string& id, const std::string& text,
                                           int64_t now) {
    TRY(
        database.query("INSERT INTO foundry_compositions (job_id, spec_json, updated_at) VALUES (?1, ?2, ?3) "
                       "ON CONFLICT(job_id) DO UPDATE SET spec_json = excluded.spec_json, "
                       "updated_at = excluded.updated_at",
                       {id, text, now}));
    return {};
}

}  // namespace app
