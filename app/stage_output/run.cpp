/*
 * Checks an export's files and folder, renders the film into a temporary folder, and moves the
 * result to its final name. start_output() must succeed before advance_output(), which is called
 * until it returns false, and finish_output() comes last. The three steps share the OutputRun,
 * which holds the prepared document and the film between calls. Errors come back as text, and the
 * status's lock is taken only to publish progress and for the final move.
 */
#include "stage_output/run.h"

#include <map>

#include "base/files.h"
#include "base/message.h"
#include "base/parallel.h"
#include "files/asset_probe.h"
#include "files/asset_use.h"
#include "files/project_files.h"
#include "stage_session/film_files.h"
#include "system/tools.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

constexpr std::string_view cancelled_text = "렌더 취소";

// The path is resolved against the film's folder before the content is checked, so a returned path
// has passed both. Errors carry the path as the document writes it, not the resolved one.
Result<fs::path, std::string> check_project_asset(const OutputRun& run, const std::string& path,
                                                  AssetKind kind) {
    if (run.job->cancelled()) return fail(std::string(cancelled_text));
    const auto file = resolve_project_asset_path(run.job->snapshot->folder(), path, kind);
    if (!file) return fail(about_file(path, file.error()).text());
    const auto checked = verify_asset_content(*file, kind);
    if (!checked) return fail(about_file(path, checked.error()).text());
    return *file;
}

// A picture may have been damaged since it was imported. Otherwise that would only show after many frames.
OutputResult check_pictures(const OutputRun& run, const std::map<std::string, fs::path>& pictures) {
    std::vector<std::pair<std::string, fs::path>> files(pictures.begin(), pictures.end());
    // Each check writes to its own index, so the threads share no result. After a cancellation the
    // remaining pictures count as good here, but finish_output() still moves nothing unless the
    // state is Running.
    const auto checked = parallel_map<ToolResult<void>>(files.size(), [&](size_t i) {
        if (run.job->cancelled()) return ToolResult<void>();
        return check_asset_use(files[i].second, AssetKind::Image);
    });
    // Goes through the results in the map's order, so with several damaged pictures the first path
    // alphabetically is reported, whichever thread ended first.
    for (size_t i = 0; i < files.size(); ++i)
        if (!checked[i]) return fail(about_file(files[i].first, checked[i].error()).text());
    return {};
}

OutputResult check_document_assets(const OutputRun& run) {
    std::map<std::string, fs::path> pictures;
    // The map holds one entry per path, so a picture that the film lists twice goes through
    // check_pictures() once.
    for (const auto& [path, kind] : film_files(run.job->snapshot->document())) {
        fs::path file = TRY(check_project_asset(run, path, kind));
        if (kind == AssetKind::Image) pictures.emplace(path, std::move(file));
    }
    return check_pictures(run, pictures);
}

OutputResult check_output_folder(OutputRun& run) {
    const fs::path& folder = run.job->folder;
    const fs::path& projects = run.job->snapshot->folder();
    // Only this exact path counts as the film's own folder. finish_output() then reports a
    // relative path such as exports/a.mp4 instead of the full one.
    if (folder == projects / "exports") {
        const auto made = stage_project_write_path(projects, "exports");
        if (!made) return fail(made.error().text());
        run.in_project = true;
        return {};
    }
    std::error_code error;
    const bool is_folder = fs::is_directory(folder, error);
    // canonical() needs an existing path and resolves links and dots. A folder given through a
    // link, as a relative path or with ".." therefore differs from its real path and is refused
    // below.
    const fs::path real = is_folder ? fs::canonical(folder, error) : fs::path();
    // Reports only errors of canonical(). A folder that doesn't exist leaves the real path empty
    // and gets the general message.
    if (is_folder && error) return fail(io_error_text(error));
    if (real.empty() || real != folder) {
        return fail(std::string("저장 폴더를 확인할 수 없습니다."));
    }
    return {};
}

// The encoder shares the job's cancel token, so that a cancellation can reach it while it works.
Result<Ffmpeg, std::string> find_encoder(const OutputRun& run) {
    const auto program = locate_ffmpeg(find_ffmpeg());
    if (!program) return fail(fmt_media_error(program.error()));
    return Ffmpeg{*program, run.job->cancel};
}

// Returns an empty path for the film's own sound, which is always included.
Result<fs::path, std::string> find_soundtrack(const OutputRun& run) {
    const auto& wanted = run.job->settings.soundtrack;
    // Another soundtrack may not be among the files that check_document_assets() has checked, so
    // it goes through the same check here.
    if (!wanted || wanted == run.job->snapshot->document().soundtrack) return fs::path();
    return check_project_asset(run, *wanted, AssetKind::Audio);
}

// Needs run.folder and run.renderer to be set. The prepared document is stored in the run before
// the film starts from it, so that it stays there while frames are drawn.
Result<void, EngineError> begin_film(OutputRun& run, Ffmpeg ffmpeg, fs::path soundtrack) {
    const StageOutputSettings& settings = run.job->settings;
    const DocumentSnapshot& snapshot = *run.job->snapshot;
    EngineCaches caches;
    // A copy, because the encoder itself is moved into the film's settings below.
    caches.ffmpeg = ffmpeg;
    run.document =
        TRY(prepare_engine_document(TRY(check_engine_document(snapshot.version, snapshot.folder())), caches));
    run.film = TRY(start_film(*run.renderer, *run.document,
                              {.path = run.folder->path() / ("output" + settings.extension),
                               .ffmpeg = std::move(ffmpeg),
                               .codec = settings.codec,
                               .alpha = settings.alpha,
                               .quality = settings.quality,
                               .size = {settings.width, settings.height},
                               .start = settings.first_frame,
                               .end = settings.end_frame,
                               .sound = settings.audio,
                               .soundtrack = std::move(soundtrack)}));
    return {};
}

}  // namespace

OutputResult start_output(OutputRun& run) {
    // These checks come first, so that a bad file or folder ends the export before a temporary
    // folder is made.
    TRY(check_document_assets(run));
    TRY(check_output_folder(run));
    auto folder = make_temp_media_name(run.job->folder / run.job->settings.name);
    if (!folder) return fail(fmt_media_error(folder.error()));
    run.folder = *std::move(folder);
    const auto begun = begin_film(run, TRY(find_encoder(run)), TRY(find_soundtrack(run)));
    if (!begun) return fail(fmt_engine_error(begun.error()));
    return {};
}

Result<bool, std::string> advance_output(OutputRun& run) {
    const auto more = advance_film(*run.film);
    if (!more) return fail(fmt_engine_error(more.error()));
    // Locked only after the frame is done, so that nobody who reads or cancels the export waits
    // for the drawing.
    std::lock_guard guard(run.job->status->lock);
    run.job->status->written = run.film->written;
    return *more;
}

OutputResult finish_output(OutputRun& run) {
    // Leaves run.film empty, so this must run only once for each film.
    const auto finished = finish_film(*std::exchange(run.film, {}));
    if (!finished) return fail(fmt_engine_error(finished.error()));

    StageOutputJob& job = *run.job;
    const fs::path target = job.folder / job.settings.name;
    std::lock_guard guard(job.status->lock);  // cancelling must not happen between the check and the move
    if (job.status->state != OutputState::Running) return fail(std::string(cancelled_text));
    if (const auto moved = move_file_no_replace(*finished, target); !moved) {
        return fail(fill("failed to persist temporary file path: {}", io_error_text(moved.error())));
    }
    run.folder.reset();  // removed first, so that nothing else is left when the export counts as completed
    // Path and state change under the same lock, so whoever sees Completed also finds the path.
    job.status->path = run.in_project ? "exports/" + job.settings.name : target.string();
    job.status->state = OutputState::Completed;
    return {};
}

}  // namespace app
