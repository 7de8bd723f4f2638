#include "stage_session/recovery.h"

#include "base/files.h"
#include "base/unicode.h"
#include "files/project_files.h"
#include "stage-doc/file/file.h"
#include "stage-kinds/registry.h"
#include "system/tools.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

constexpr std::string_view mark = "복구";

fs::path note_path(const fs::path& projects) {
    return projects.parent_path() / "stage-recovery.json";
}

// intro 복구, intro 복구 2, …
std::string copy_name(const std::optional<fs::path>& file, int number) {
    std::string stem = file ? file->filename().native() : "";
    stem.resize(std::min(stem.size(), stem.rfind(project_file_ending)));
    // The copy of a copy counts on, and a file name has at most 255 bytes.
    stem.resize(std::min(stem.size(), stem.rfind(mark)));
    stem = trim_white_space(truncate_chars(stem, 50));
    if (!stem.empty()) stem += ' ';
    stem += mark;
    if (number > 1) stem += ' ' + std::to_string(number);
    return stem + std::string(project_file_ending);
}

FileResult<TemporaryFile> write_temporary(const fs::path& projects, std::string_view text) {
    std::error_code error;
    fs::create_directories(projects, error);
    TemporaryFile file = TRY(TemporaryFile::create(projects));
    TRY(file.write(text));
    TRY(file.sync());
    return file;
}

// Without a name yet.
Result<TemporaryFile, std::string> write_copy(const DocumentSnapshot& snapshot) {
    auto text = serialize_document(snapshot.document(), *TRY(part_kind_registry()));
    if (!text) return fail(fmt_save_error(text.error()));
    auto file = write_temporary(snapshot.projects, *text);
    if (!file) return fail(io_error_text(file.error()));
    return *std::move(file);
}

Result<std::string, std::string> name_copy(TemporaryFile copy, const DocumentSnapshot& snapshot) {
    for (int number = 1;; ++number) {
        std::string name = copy_name(snapshot.file, number);
        auto moved = copy.move_to(snapshot.projects / name);
        if (moved) return name;
        if (moved.error() != std::errc::file_exists || number == 10000)
            return fail(io_error_text(moved.error()));
    }
}

}  // namespace

Result<void, std::string> try_recovery_copy(const StageSession& session) {
    const SnapshotPtr snapshot = session.snapshot();
    if (snapshot->dirty) TRY(write_copy(*snapshot));
    return {};
}

Result<void, std::string> save_recovery_copy(const StageSession& session) {
    const SnapshotPtr snapshot = session.snapshot();
    if (!snapshot->dirty) return {};
    const std::string name = TRY(name_copy(TRY(write_copy(*snapshot)), *snapshot));
    const JsonValue of = snapshot->file ? JsonValue(snapshot->file->filename().native()) : JsonValue();
    return write_file(note_path(session.projects()),
                      json_text(JsonValue::Object{{"path", name}, {"of", of}}));
}

JsonValue take_recovered_film(const fs::path& projects) {
    auto text = read_file(note_path(projects));
    if (!text) return {};
    std::error_code error;
    fs::remove(note_path(projects), error);
    auto note = parse_json(*text);
    const JsonValue* path = note ? note->find("path") : nullptr;
    const std::string* name = path ? path->get<std::string>() : nullptr;
    const bool is_there = name && stage_project_name_check(*name) && fs::exists(projects / *name, error);
    return is_there ? *std::move(note) : JsonValue();
}

namespace {

Result<void, std::string> open_film(App& app) {
    const fs::path data = TRY(app_data_dir());
    app.state.manage(TRY(StageSession::create(data / "stage-projects")));
    return {};
}

void keep_changes(App& app) {
    const auto session = app.state.find<StageSession>();
    const auto saved = session ? save_recovery_copy(*session) : Result<void, std::string>();
    if (!saved) std::fprintf(stderr, "%s\n", saved.error().c_str());
}

}  // namespace

const FolderLife stage_session_life = {.start = open_film, .end = keep_changes};

}  // namespace app
