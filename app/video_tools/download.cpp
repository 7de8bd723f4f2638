/*
 * Runs yt-dlp as a child process and turns its end into a film with its info, a text for the user,
 * or nothing if it made room for others. While lines of output come in, a Watch measures the
 * folder and can stop the process. After that the order of checks matters: first the watch's
 * verdict, then the exit, then the search for the file. The functions share the folder and its
 * naming scheme "video.*", in which is_finished_name tells films from pieces.
 */
#include "video_tools/download.h"

#include <algorithm>

#include "base/files.h"
#include "base/json/member.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "system/run_tool.h"
#include "system/tools.h"

namespace app {

using namespace stage;
using namespace std::chrono_literals;
namespace fs = std::filesystem;

namespace {

constexpr uint64_t max_info = 16 << 20;                // real ones have a few hundred KB
// The cast comes before the shift because 30 << 30 doesn't fit into an int.
constexpr uint64_t max_download = uint64_t(30) << 30;  // twice a day's film
// Bytes within the patience. A slow line brings ten times as much.
constexpr uint64_t least_progress = 4 << 20;
// Silence means neither a line of output nor a change in the folder's size.
constexpr auto max_silence = 10min;
// The alternatives are tried from left to right: mp4 picture with m4a sound, any picture with any
// sound, one file with both, and at last one file of any size. The limits allow upright films of
// 1080x1920, but for wide ones the width of 1280 decides, so 1280x720 passes and 1920x1080
// doesn't.
constexpr std::string_view formats =
    "bv*[width<=1280][height<=1920][ext=mp4]+ba[ext=m4a]/bv*[width<=1280][height<=1920]+ba/"
    "b[width<=1280][height<=1920]/b";

// Other functions depend on these options: "--newline" puts each progress report on a line of its
// own for read_progress, and "--write-info-json" writes the file for read_video_info. In the
// filter, "<?" also lets films of unknown duration pass; 86400 seconds are max_video_seconds.
ChildCommand download_command(const VideoDownload& download) {
    ChildCommand command = new_library_command(download.program);
    command.output = true;
    // For lists, and for pages with several films, downloads only the first one.
    command.add({"--no-playlist", "--playlist-items", "1", "--no-write-playlist-metafiles", "--match-filter",
                 "!is_live & duration<?86400", "--newline", "--write-info-json", "--merge-output-format",
                 "mp4"});
    if (!download.cookies_browser.empty()) command.add({"--cookies-from-browser", download.cookies_browser});
    // Only "%(ext)s" may be expanded by yt-dlp, so percent signs in the folder's own name are
    // doubled first.
    command.add({"-f", formats, "--ffmpeg-location", download.ffmpeg.native(), "-o",
                 in_name_pattern(download.folder) + "/video.%(ext)s", download.address});
    return command;
}

// Reads lines such as "[download]  33.3% of …".
std::optional<double> read_progress(std::string_view line) {
    constexpr std::string_view mark = "[download]";
    if (!line.starts_with(mark)) return std::nullopt;
    line = trim_white_space(line.substr(mark.size()));
    const std::string_view word = line.substr(0, line.find_first_of(" \t"));
    // In "[download]  33.3% of …" the first word is "33.3%", which gives 0.333. Lines about other
    // things, such as a destination, have no percent sign here and are passed over.
    if (!word.ends_with('%')) return std::nullopt;
    const auto percent = parse_number(word.substr(0, word.size() - 1));
    return percent ? std::optional(*percent / 100) : std::nullopt;
}

// Adds hints for causes that the user can remove, then the last six lines of the errors. The hint
// about logging in is left out if a browser's login is already in use.
std::string failure_text(const VideoDownload& download, std::string_view errors) {
    std::string text = "영상을 내려받지 못했어요";
    if (download.cookies_browser.empty() && download.address.contains("instagram.com")) {
        text +=
            "\n(인스타그램 로그인이 필요한 릴스라면 오른쪽 위 [준비] 설정에서 '브라우저 로그인 세션'을 켜고 "
            "다시 시도해 보세요)";
    }
    if (errors.contains("is older than")) {
        text += "\n(yt-dlp가 오래됐어요. 터미널에서 brew upgrade yt-dlp 로 새 버전을 받아 주세요)";
    }
    return fill("{}\n{}", text, last_lines(errors, 6));
}

uint64_t size_of_files(const fs::path& folder) {
    uint64_t sum = 0;
    std::error_code error;
    for (fs::directory_iterator file(folder, error), end; !error && file != end; file.increment(error)) {
        // A file may be renamed or removed between listing and measuring. A separate error code
        // skips just that file, whereas `error` would end the loop and make the sum too small.
        std::error_code ignored;
        if (const uint64_t size = fs::file_size(file->path(), ignored); !ignored) sum += size;
    }
    return sum;
}

// Judges a running download by the files that it writes.
struct Watch {
    using Clock = std::chrono::steady_clock;
    enum State : uint8_t { Runs, Silent, Slow, TooLarge };

    const VideoDownload& download;
    Clock::time_point looked = Clock::now(), active = looked, since = looked;
    // Files from an earlier run count from the start, so only growth during this run is taken for
    // progress.
    uint64_t size = size_of_files(download.folder), before = size;  // now, and at `since`

    // Called after every line and every second without one, but measures the folder at most once a
    // second. Output resets only the silence, so a download that keeps reporting tiny progress can
    // still be Slow.
    State look(bool has_spoken) {
        const auto now = Clock::now();
        if (has_spoken) active = now;
        if (now - looked < 1s) return Runs;
        looked = now;
        const uint64_t last = std::exchange(size, size_of_files(download.folder));
        // Shrinking counts as activity too, for instance when pieces are removed after merging.
        if (size != last) active = now;
        if (size > max_download) return TooLarge;
        if (now - active > max_silence) return Silent;
        if (now - since < download.patience) return Runs;
        // The 4 MiB are added to `before` and not subtracted from `size`, as unsigned numbers
        // would wrap if the folder has shrunk. With 100 MiB at the start of the period, 103 MiB
        // now is slow and 104 MiB isn't. Others are only asked about if the progress was too
        // small.
        const bool is_slow = size < before + least_progress && download.others_wait();
        // Each period is judged on its own, so a quick start doesn't make up for a later
        // standstill.
        before = size, since = now;
        return is_slow ? Slow : Runs;
    }
};

// A finished film has exactly one dot: "video.mp4" passes, while "video.f137.mp4", "video.ko.vtt"
// and "video.mp4.part" don't.
bool is_finished_name(std::string_view name) {
    return name.starts_with("video.") && std::ranges::count(name, '.') == 1 && !name.ends_with(".json") &&
           !name.ends_with(".part");
}

// The folder may contain parts and subtitles from earlier runs, so the film's known names are tried first.
std::optional<fs::path> find_film(const fs::path& folder, const JsonValue& info) {
    std::error_code error;
    for (std::string_view extension : {std::string_view("mp4"), text_at(info, {"ext"})}) {
        const std::string name = fill("video.{}", extension);
        // The extension comes from the info file, so a slash in it is refused to keep the path
        // within the folder.
        if (is_finished_name(name) && !name.contains('/') && fs::is_regular_file(folder / name, error))
            return folder / name;
    }
    std::optional<fs::path> found;
    for (fs::directory_iterator file(folder, error), end; !error && file != end; file.increment(error)) {
        const fs::path& path = file->path();
        // Directories are listed in no particular order; taking the smallest path gives the same
        // film each time.
        if (is_finished_name(path.filename().native()) && (!found || path < *found)) found = path;
    }
    return found;
}

}  // namespace

// A file that can't be read and one that can't be parsed end alike, in an empty object, so callers
// can look up members without a check.
JsonValue read_video_info(const fs::path& folder) {
    const auto text = read_file(folder / "video.info.json", max_info);
    auto info = text ? parse_json(*text) : fail(JsonFault());
    return info ? *std::move(info) : JsonValue::Object();
}

std::string in_name_pattern(const fs::path& folder) {
    std::string pattern;
    for (char c : folder.native()) pattern.append(c == '%' ? 2 : 1, c);
    return pattern;
}

VideoAnswer<std::optional<DownloadedVideo>> download_video(const VideoDownload& download,
                                                           const std::function<void(double)>& progress) {
    bool is_refused = false;
    auto state = Watch::Runs;
    const auto run = [&]() -> ChildResult<ChildExit> {
        ChildProcess process = TRY(start_child(download_command(download)));
        Watch watch{download};
        std::string line;
        // The state is tested before reading, so nothing is read after a verdict. The limit of one
        // second lets the watch look even while yt-dlp prints nothing.
        for (ChildLine got;
             state == Watch::Runs && (got = TRY(process.read_line(line, 1s))) != ChildLine::End;) {
            if (got == ChildLine::Read) {
                if (const auto part = read_progress(line)) progress(*part);
                is_refused |= line.contains("does not pass filter");
            }
            state = watch.look(got == ChildLine::Read);
        }
        // Without the kill, wait would last until yt-dlp ends by itself.
        if (state != Watch::Runs) process.kill();
        return process.wait();
    };
    const auto exit = run();
    // Slow and TooLarge are answered before the exit is looked at, since a killed process would
    // otherwise be reported as a failed download. Silent does take that way, with a line added to
    // the errors.
    if (state == Watch::Slow) return std::nullopt;
    if (state == Watch::TooLarge) return fail(std::string("30GB가 넘는 영상은 분석할 수 없어요"));
    if (!exit) return fail(fill("yt-dlp를 실행하지 못했어요: {}", exit.error().message()));
    if (const auto error = start_failure(*exit)) return fail(fill("yt-dlp를 실행하지 못했어요: {}", *error));
    std::string errors = to_utf8(exit->error_text);
    if (state == Watch::Silent) errors += "\n10분 동안 아무것도 받지 못해서 멈췄어요";
    if (!exit->succeeded()) return fail(failure_text(download, errors));
    // yt-dlp doesn't treat a film skipped by the filter as an error, so only the line noticed
    // earlier tells this case from a missing file.
    if (is_refused) return fail(std::string("실시간 방송과 24시간이 넘는 영상은 분석할 수 없어요"));
    JsonValue info = read_video_info(download.folder);
    const auto film = find_film(download.folder, info);
    if (!film) return fail(std::string("내려받은 영상 파일을 찾지 못했어요"));
    return DownloadedVideo{*film, std::move(info)};
}

void remove_unfinished_downloads(const fs::path& folder) {
    std::error_code error;
    // Paths are collected first, so that the folder doesn't change while it is being listed.
    std::vector<fs::path> pieces;
    for (fs::directory_iterator file(folder, error), end; !error && file != end; file.increment(error)) {
        const std::string name = file->path().filename();
        if (name.starts_with("video.") && name != "video.info.json" && !is_finished_name(name))
            pieces.push_back(file->path());
    }
    for (const fs::path& piece : pieces) fs::remove(piece, error);
}

}  // namespace app
