// Prepares the open film for drawing.
#include "base/message.h"
#include "stage-engine/project_files.h"
#include "stage_bridge/thread.h"
#include "system/tools.h"

namespace app {

using namespace stage;

namespace {

constexpr std::string_view engine_hint =
    "stage_check로 지원하지 않는 기능이나 깨진 파일이 없는지 확인하세요.";

// Both are compared, because two different files can have the same revision number.
bool is_same_document(const DocumentSnapshot& a, const DocumentSnapshot& b) {
    return a.revision == b.revision && a.file == b.file;
}

PlaybackInfo playback_info(const DocumentSnapshot& snapshot) {
    const Project& project = snapshot.document();
    return {snapshot.revision, frame_count(project), project.width, project.height, project.fps};
}

// Resolves the path only to see whether it is allowed, and drops the result. A refusal becomes a
// message that names the kind of asset, its name and its path.
StageResult<void> check_asset_path(const std::filesystem::path& folder, std::string_view label,
                                   std::string_view name, const std::string& path) {
    const auto file = resolve_project_file(folder, path);
    if (file) return {};
    return fail(StageThreadError{
        fill("{} {}의 경로 {}를 쓸 수 없다: {}", label, name, path, file_refusal_text(file.error())), "file",
        "글꼴과 미디어는 프로젝트 파일이 있는 폴더 안에 두고, 그 폴더 기준의 상대 경로로 적으세요."});
}

StageResult<void> check_document_asset_paths(const std::filesystem::path& folder, const Project& project) {
    // A document without fonts and media needs no folder, so it can be prepared even if the folder
    // can't be opened.
    if (project.fonts.empty() && project.media.empty()) return {};
    std::error_code error;
    // With an error code, `canonical` returns an empty path on failure instead of throwing.
    // Testing the folder first gives a message about the folder, and not one that blames the first
    // font or media in it.
    if (std::filesystem::canonical(folder, error).empty()) {
        return fail(
            StageThreadError{fill("문서 폴더 {}를 열 수 없다: {}", folder.native(), io_error_text(error)),
                             "file", "문서를 저장한 폴더가 있는지 확인하세요."});
    }
    for (const DocFont& font : project.fonts) TRY(check_asset_path(folder, "글꼴", font.family, font.path));
    for (const DocMedia& media : project.media) TRY(check_asset_path(folder, "미디어", media.id, media.path));
    return {};
}

// Runs ffmpeg once to check that it works.
StageResult<std::filesystem::path> require_ffmpeg() {
    constexpr std::string_view hint = "앱을 다시 설치하세요.";
    const auto found = find_ffmpeg();
    if (!found) return fail(StageThreadError{"앱에 실린 FFmpeg를 찾지 못했다", "ffmpeg", hint});
    const auto located = locate_ffmpeg(*found);
    if (!located) return fail(StageThreadError{fmt_media_error(located.error()), "ffmpeg", hint});
    return *located;
}

}  // namespace

int64_t frame_count(const Project& project) {
    double end = 0;
    for (const DocScene& scene : project.scenes) end = std::max(end, scene.range.end);
    return frame_of_bound(project.fps, end);
}

// Checks the paths first, then finds FFmpeg if it is needed, then lets the engine check and
// prepare the document. The first failure ends the work. `project` refers to what `version` points
// to, so it isn't used after `version` has been moved.
StageResult<PreparedDocument> prepare_document(DrawingThreadState& state, VersionPtr version,
                                               const std::filesystem::path& folder, EngineCaches& caches) {
    const Project& project = version->project;
    TRY(check_document_asset_paths(folder, project));

    const auto is_video = [](const DocMedia& media) { return media.kind == MediaKind::Video; };
    // FFmpeg is only looked for once a document contains a video. The path is kept in the state,
    // so later documents skip the search, while a failed search is repeated the next time.
    if (!state.ffmpeg && std::ranges::any_of(project.media, is_video)) state.ffmpeg = TRY(require_ffmpeg());
    // The caches can be replaced while the state keeps its path, so new caches have to be given
    // FFmpeg again.
    if (state.ffmpeg && !caches.ffmpeg) caches.ffmpeg = Ffmpeg{*state.ffmpeg};

    auto checked = check_engine_document(std::move(version), folder, caches.document.get());
    if (!checked) return fail(engine_error_record(checked.error()));
    auto prepared = prepare_engine_document(*std::move(checked), caches);
    if (!prepared) return fail(engine_error_record(prepared.error()));
    return *std::move(prepared);
}

// GPU errors get their own code and advice to restart, except invalid ones, which are reported
// like other engine errors with the hint to check the document.
StageThreadError engine_error_record(const EngineError& error) {
    const auto* gpu = std::get_if<GpuResourceError>(&error.what);
    if (gpu && !std::holds_alternative<GpuResourceError::Invalid>(gpu->what)) {
        return {fill("GPU 오류: {}", fmt_gpu_resource_error(*gpu)), "gpu",
                "앱을 다시 시작하세요. 되풀이되면 이 문서와 함께 알려 주세요."};
    }
    return {fmt_engine_error(error), "engine", engine_hint};
}

// Brings the state up to the session's current snapshot. Returns true if a document was newly
// prepared and false if the prepared one is still current. After a failure there is no prepared
// document, only the stored error.
StageResult<bool> sync_prepared_document(DrawingThreadState& state) {
    const auto session = state.app.state.find<StageSession>();
    if (!session) return fail(StageThreadError{"문서 세션이 앱에 없다"});
    const SnapshotPtr snapshot = session->snapshot();
    if (state.document && is_same_document(*state.snapshot, *snapshot)) return false;
    // A version with errors is only prepared once.
    if (state.document_error && is_same_document(*state.document_error->snapshot, *snapshot)) {
        return fail(state.document_error->error);
    }

    // Set before preparing, so that the playback data describes the new snapshot even if preparing
    // it fails.
    state.info = playback_info(*snapshot);
    state.preview.reset();
    // Keeps what the edit hasn't changed: fonts, decoders, pictures, drawn layers.
    if (state.document) state.caches = prune_engine_caches(*std::exchange(state.document, {}));
    // The same relative path can mean another file in another folder, so nothing cached is carried
    // over. This must run before the old snapshot is replaced.
    if (state.snapshot && state.snapshot->folder() != snapshot->folder()) state.caches = {};
    state.snapshot = snapshot;
    state.document_error.reset();
    auto prepared = prepare_document(state, snapshot->version, snapshot->folder(), state.caches);
    if (!prepared) {
        // The snapshot is stored with the error, so that the test above can tell whether the same
        // version is asked for again.
        state.document_error = {snapshot, prepared.error()};
        return fail(std::move(prepared).error());
    }
    state.document = *std::move(prepared);
    return true;
}

// Doesn't look for a newer snapshot itself. It only reports what the last sync_prepared_document
// left behind.
StageResult<PreparedDocument*> open_document(DrawingThreadState& state) {
    if (state.document_error) return fail(state.document_error->error);
    if (state.document) return &*state.document;
    return fail(StageThreadError{"열린 문서가 없다", "session", "stage_open으로 문서를 여세요."});
}

StageResult<PreparedDocument*> document_at_frame(DrawingThreadState& state, int64_t frame) {
    const int64_t count = state.info.frame_count;
    // Handled separately, because the message below would otherwise name a last frame of -1.
    if (count == 0) {
        return fail(StageThreadError{"문서에 장면이 없다", "empty", "stage_edit로 장면을 더하세요."});
    }
    // With 120 frames, 0 to 119 are accepted and 120 is refused.
    if (frame < 0 || frame >= count) {
        return fail(StageThreadError{fill("{}번 프레임은 문서 밖이다(0~{})", frame, count - 1),
                                     "out_of_range",
                                     "0부터 프레임 수 − 1 사이의 번호나 그 안의 시각을 주세요."});
    }
    return open_document(state);
}

}  // namespace app
