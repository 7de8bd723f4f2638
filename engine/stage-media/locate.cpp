// Finds ffmpeg.
#include <algorithm>
#include <cstdlib>
#include <mutex>
#include <string>
#include <system_error>

#include "base/message.h"
#include "stage-media/process.h"
#include "stage-media/source.h"

namespace stage {
namespace {

namespace fs = std::filesystem;

struct Candidates {
    std::string_view label;
    std::vector<fs::path> paths;
    bool from_search_path = false;
};

// An explicit path wins over STAGE_FFMPEG, which wins over PATH. The first one that is set is the
// only one used, so a wrong explicit path doesn't fall back to another ffmpeg.
Candidates list_candidates(const std::optional<fs::path>& path) {
    if (path) return {"지정 경로", {*path}};
    if (const char* named = std::getenv("STAGE_FFMPEG"); named && *named) return {"STAGE_FFMPEG", {named}};
    Candidates found{"STAGE_FFMPEG 미지정, PATH", {}, true};
    const char* folders = std::getenv("PATH");
    for (std::string_view rest = folders ? folders : ""; folders;) {
        size_t end = rest.find(':');
        // An empty entry gives the relative path "ffmpeg", so "/a::/b" becomes "/a/ffmpeg",
        // "ffmpeg" and "/b/ffmpeg". For the last entry, end is npos and substr takes the rest.
        found.paths.push_back(fs::path(rest.substr(0, end)) / "ffmpeg");
        if (end == rest.npos) break;
        rest.remove_prefix(end + 1);
    }
    return found;
}

// Returns an empty text if the program is a working ffmpeg, otherwise the reason. Running it takes a tenth of
// a second, so the result is kept until its file changes.
std::string try_ffmpeg(const fs::path& program) {
    static std::mutex lock;  // simultaneous calls wait for the first one's result
    static std::vector<FileIdentity> known;
    std::lock_guard guard(lock);
    // Identified before it runs, so a program that is replaced meanwhile doesn't pass under the
    // old result. Failures aren't kept and are tried again at the next call.
    const MediaResult<FileIdentity> file = identify_file(program);
    if (file && std::ranges::find(known, *file) != known.end()) return {};
    ChildCommand command{program, {"-version"}};
    command.time_limit = std::chrono::seconds(10);
    ChildResult<ChildRun> run = run_child(command, 65536);
    if (!run) return run.error().message();
    if (run->exit.succeeded() && run->output.starts_with("ffmpeg version ")) {
        if (file) known.push_back(*file);
        return {};
    }
    return fill("버전 확인 실패 {}", exit_status_text(run->exit.status));
}

}  // namespace

// Only looks for a file and never runs it, so the result may still be refused by locate_ffmpeg.
// Empty if there is none.
fs::path guess_ffmpeg() {
    std::error_code error;
    for (const fs::path& candidate : list_candidates({}).paths)
        if (fs::is_regular_file(candidate, error)) return fs::absolute(candidate, error);
    return {};
}

MediaResult<fs::path> locate_ffmpeg(const std::optional<fs::path>& path) {
    Candidates candidates = list_candidates(path);
    std::string tried = fill("{}, {}", candidates.label, "ffmpeg");
    for (const fs::path& candidate : candidates.paths) {
        if (candidate.empty()) return io_error("cannot make an empty path absolute");
        std::error_code error;
        fs::path program = fs::absolute(candidate, error);
        if (error) return io_error(error.value());
        // Folders of PATH without ffmpeg are normal and aren't reported. A path that was named is
        // tried even if it is missing, so that its error gets into the text.
        if (candidates.from_search_path && !fs::is_regular_file(program, error)) continue;
        std::string reason = try_ffmpeg(program);
        if (reason.empty()) return program;
        // A program that doesn't work is noted with its reason, and the search goes on with the
        // next folder.
        tried += fill(" {} ({})", candidate.native(), reason);
    }
    return fail(MediaError(MediaError::Unavailable{tried}));
}

}  // namespace stage
