// Saves the open film.
#include "files/project_files.h"
#include "stage-doc/file/file.h"
#include "stage-doc/records/digest.h"
#include "stage_session/state.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

ToolResult<Sha256Digest> document_digest(const Project& project) {
    // This hashes the project's content and not the text of its file. It is compared with `saved`
    // to find out whether there are unsaved changes.
    auto digest = hash_project_json(project);
    if (!digest) return fail(tool_error("encode", digest.error(), "stage_check로 문서를 확인하세요."));
    return *digest;
}

namespace {

ToolResult<std::string> own_name(const StageSession::State& state) {
    // Only the file name is returned, because choose_target resolves it against the folder of
    // films again.
    if (state.file) return state.file->filename().native();
    return fail(tool_error("missing_path", "아직 저장한 적 없는 문서입니다.",
                           "path에 예를 들어 intro.stage.json을 적으세요."));
}

struct Target {
    fs::path path;
    std::string_view label = "저장";
    bool replaces = false;
};

// Only the film's own file may be replaced, and only if it hasn't been changed by others.
ToolResult<Target> choose_target(const fs::path& projects, const StageSession::State& state,
                                 const std::optional<std::string>& name) {
    Target target = {TRY(project_file_path(projects, name ? *name : TRY(own_name(state))))};
    // A film that was never saved has no file, which differs from every path, so it also returns
    // here with `replaces` false.
    if (state.file != target.path) return target;
    const std::optional<std::string> text = TRY(read_project_file_text(target.path));
    if (!text) {
        // The text is compared by the digest from the last read or write, so any difference in its
        // bytes counts as a change from outside.
        target.label = "삭제된 프로젝트 파일을 다시 저장";
    } else if (sha256(*text) != state.file_digest) {
        return fail(
            tool_error("file_changed", "저장 후 파일이 외부에서 바뀌었습니다.",
                       "현재 변경은 stage_save로 새 이름에 보관하고, 원본은 stage_open으로 다시 읽으세요."));
    } else {
        target.replaces = true;
    }
    return target;
}

FileResult<void> write_complete(const fs::path& path, std::string_view text, bool replaces) {
    // The temporary file is created in the target's own folder, so the move stays within that
    // folder.
    TemporaryFile file = TRY(TemporaryFile::create(path.parent_path()));
    TRY(file.write(text));
    // The contents must reach the disk before the move. Otherwise a power failure could leave the
    // final name with incomplete contents.
    TRY(file.sync());
    TRY(file.move_to(path, replaces));
    sync_folder(path.parent_path());
    return {};
}

ToolResult<std::string> film_text(const StageSession::State& state) {
    auto text = serialize_document(state.edit.document(), *state.edit.registry);
    if (!text)
        return fail(tool_error("save", fmt_save_error(text.error()), "stage_check로 문서를 확인하세요."));
    return *std::move(text);
}

}  // namespace

// May leave `state` partly changed when it fails, so callers must pass a copy that they drop on
// errors. The file's name and digest are set only after the write has succeeded.
ToolResult<SessionOutcome> save_film(const fs::path& projects, StageSession::State& state,
                                     const std::optional<std::string>& name) {
    Target target = TRY(choose_target(projects, state, name));
    const std::string text = TRY(film_text(state));
    // Computed before the file is written, because nothing may fail afterwards.
    state.saved = TRY(document_digest(state.edit.document()));
    if (auto written = write_complete(target.path, text, target.replaces); !written) {
        return fail(stage_file_error(written.error()));
    }
    state.file = std::move(target.path);
    // This is the digest of the bytes in the file, unlike `saved`, which is computed from the
    // project.
    state.file_digest = sha256(text);
    return SessionOutcome{{std::string(target.label), {}, {}, state.edit.revision}};
}

}  // namespace app
