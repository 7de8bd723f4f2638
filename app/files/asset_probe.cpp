/*
 * Judges by its contents whether a file is an asset of the given kind, and finds how long films
 * and sounds last. verify_asset_content opens the file and takes one of two ways: fonts are
 * recognised by their first four bytes, while other kinds go through probe, which runs ffmpeg and
 * searches its messages as text. Results of probes are kept in a table that all threads share
 * under a lock. Its key holds the file's identity, size and change time, so a file that changes is
 * probed again.
 */
#include "files/asset_probe.h"

#include <sys/stat.h>

#include <map>
#include <mutex>

#include "base/text/number_text.h"
#include "base/text/unicode.h"
#include "files/project_files.h"
#include "stage-media/length.h"
#include "stage-media/video/description.h"
#include "system/tools.h"

namespace app {

using namespace stage;
using namespace std::chrono_literals;

namespace {

ToolError content_error() {
    return tool_error("invalid_asset", "원본 형식이나 트랙을 확인할 수 없습니다.",
                      "확장자와 파일 내용을 확인하고 읽을 수 있는 다른 원본을 선택하세요.");
}

// The open can succeed without giving a file. That counts as wrong content here, while real errors
// are passed on unchanged.
ToolResult<OpenFile> open_asset(const std::filesystem::path& path) {
    std::optional<OpenFile> file = TRY(open_project_file_nofollow(path));
    if (!file) return fail(content_error());
    return *std::move(file);
}

// Returns fewer bytes if the file is shorter, and none if reading fails, so callers must check the
// length or compare whole marks. pread leaves the file's position alone, so the same handle can be
// read from the start again and again.
std::string read_head(const OpenFile& file, size_t size) {
    std::string head(size, '\0');
    const ssize_t got = ::pread(file.number(), head.data(), size, 0);
    head.resize(size_t(std::max<ssize_t>(got, 0)));
    return head;
}

ToolResult<void> check_font(const OpenFile& file) {
    using namespace std::string_view_literals;
    const std::string head = read_head(file, 4);
    if (head.size() < 4) return fail(stage_file_error("failed to fill whole buffer"));
    // The last mark contains zero bytes. The sv suffix keeps its length of four, where a plain C
    // string would end before the first byte.
    for (std::string_view mark : {"true"sv, "ttcf"sv, "OTTO"sv, "\0\1\0\0"sv}) {
        if (head == mark) return {};
    }
    return fail(content_error());
}

}  // namespace

// Returns the name of the ffmpeg reader for the picture, which probe passes to -f.
std::optional<std::string_view> picture_reader(std::string_view head) {
    if (head.starts_with("\x89PNG\r\n\x1a\n")) return "png_pipe";
    if (head.starts_with("\xff\xd8\xff")) return "jpeg_pipe";
    // Bytes 4 to 7 hold the RIFF size, so the format's name starts at 8. Without the min, substr
    // would throw for a head of 4 to 7 bytes.
    if (head.starts_with("RIFF") && head.substr(std::min<size_t>(8, head.size())).starts_with("WEBP")) {
        return "webp_pipe";
    }
    if (head.starts_with("BM")) return "bmp_pipe";
    return std::nullopt;
}

namespace {

// Passes on empty lines and a last line without a line break, but no extra empty line after a
// final break.
template <class Use>
void for_each_line(std::string_view text, Use&& use) {
    while (!text.empty()) {
        const size_t end = text.find('\n');
        use(text.substr(0, end));
        text.remove_prefix(end == text.npos ? text.size() : end + 1);
    }
}

}  // namespace

bool has_probed_stream(std::string_view output, AssetKind kind) {
    bool found = false;
    for_each_line(output, [&](std::string_view line) {
        // For a blank line the search returns npos, and the min then removes the whole line.
        line.remove_prefix(std::min(line.size(), line.find_first_not_of(" \t")));
        if (!line.starts_with("Stream #0:")) return;
        // ffmpeg lists pictures as video streams too, so images and films share one test.
        found |= kind == AssetKind::Audio ? has_playable_sound(line) : line.contains(": Video:");
    });
    return found;
}

// Reads a line such as "  Duration: 00:01:02.50, start: …".
std::optional<double> probed_duration(std::string_view output) {
    constexpr std::string_view begin = "  Duration: ";
    std::optional<double> duration;
    bool is_first = true;
    for_each_line(output, [&](std::string_view line) {
        // Just the first such line counts, even if its time can't be read. The order of the tests
        // matters: is_first may change only at a line that has the prefix.
        if (!line.starts_with(begin) || !std::exchange(is_first, false)) return;
        line.remove_prefix(begin.size());
        // "N/A" leaves an empty text here. That makes one part at most, so the length stays
        // unknown.
        line = line.substr(0, line.find_first_not_of("0123456789.:"));
        double seconds = 0;
        int parts = 0;
        // Each colon moves the sum up by a factor of 60: "00:01:02.50" gives 0, then 1, then 1 *
        // 60 + 2.5 = 62.5 seconds. Anything but three parts is ignored.
        for (size_t colon = 0; colon != line.npos; ++parts) {
            colon = line.find(':');
            const std::optional<double> number = parse_number(line.substr(0, colon));
            if (!number) return;
            seconds = seconds * 60 + *number;
            line.remove_prefix(colon == line.npos ? 0 : colon + 1);
        }
        if (parts == 3) duration = seconds;
    });
    return duration;
}

namespace {

constexpr auto probe_time = 20s;

// Runs ffmpeg with an input and no output, so it describes the file and then ends with an error.
// For this reason the exit code isn't looked at, only the text. An empty result means that the
// file is fine but has no known length, as with pictures.
ToolResult<std::optional<double>> probe(const std::filesystem::path& path, AssetKind kind,
                                        const OpenFile& file) {
    const std::optional<std::filesystem::path> ffmpeg = find_ffmpeg();
    if (!ffmpeg) {
        return fail(tool_error("ffmpeg", "FFmpeg를 찾을 수 없습니다.", "앱의 FFmpeg 설치를 확인하세요."));
    }
    ChildCommand command = new_tool_command(*ffmpeg);
    // These options apply to the input that follows, so they must stay before -i. They keep a file
    // that refers to other places from making ffmpeg open network addresses or use other readers.
    command.add(
        {"-hide_banner", "-nostdin", "-protocol_whitelist", "file", "-format_whitelist",
         "mov,mp4,m4a,3gp,3g2,mj2,matroska,webm,avi,wav,mp3,aac,flac,ogg,png_pipe,jpeg_pipe,webp_pipe,"
         "bmp_pipe"});
    if (kind == AssetKind::Image) {
        // Without this, ffmpeg uses a reader for most JPEG files that isn't on the list.
        const std::optional<std::string_view> reader = picture_reader(read_head(file, 16));
        if (!reader) return fail(content_error());
        command.add({"-f", *reader});
    }
    command.add({"-i", path.native()});
    command.error_head = 1 << 20;
    command.time_limit = probe_time;

    // Held until the function returns, so measure_media below runs within the same place.
    const RunLimiter::Place place = ffmpeg_probe_limiter().take();
    auto run = run_child(std::move(command));
    if (!run) return fail(stage_file_error(run.error()));
    const std::string output = to_utf8(run->exit.error_head);
    // An MP4 file that is cut off lacks its index, which comes last.
    if (output.contains("moov atom not found") && read_head(file, 8).ends_with("ftyp"))
        return fail(
            tool_error("invalid_asset", cut_off_film, "원본을 다시 복사하거나 다른 파일을 고르세요."));
    // Comes after the test for a cut-off film, which has no stream lines either and would
    // otherwise get the less exact message.
    if (run->exit.timed_out || !has_probed_stream(output, kind)) return fail(content_error());
    if (kind == AssetKind::Image) return std::nullopt;
    // If ffmpeg only estimates the length, it is often half of the real one.
    if (output.contains(guessed_length_mark)) return measure_media({*ffmpeg}, path).seconds;
    return probed_duration(output);
}

// Remembers the result, because every frame, export and list asks about the same files.
struct ProbedFile {
    // Device and number identify the file whatever path leads to it. The kind belongs to the key
    // because the same file can pass as one kind and fail as another.
    uint64_t device = 0, number = 0;
    int64_t size = 0, changed = 0, changed_more = 0;
    AssetKind kind = {};
    auto operator<=>(const ProbedFile&) const = default;
};
constexpr size_t max_probed = 4096;

}  // namespace

ToolResult<std::optional<double>> verify_asset_content(const std::filesystem::path& path, AssetKind kind) {
    static std::mutex lock;
    static std::map<ProbedFile, std::optional<double>> known;

    const OpenFile file = TRY(open_asset(path));
    if (kind == AssetKind::Font) {
        TRY(check_font(file));
        return std::nullopt;
    }
    // Asks the open handle rather than the path, so the key describes the file that was opened
    // even if the path is replaced meanwhile.
    auto info = file_info(file);
    if (!info) return fail(stage_file_error(info.error()));
    // Includes ctime, which can't be set back.
    const ProbedFile key = {info->st_dev,         info->st_ino,          info->st_size,
                            info->st_ctim.tv_sec, info->st_ctim.tv_nsec, kind};
    {
        // The lock is released before ffmpeg runs, so a slow probe doesn't hold up other files.
        // Two threads may then probe the same file, and emplace keeps the result that was stored
        // first.
        std::lock_guard guard(lock);
        if (auto at = known.find(key); at != known.end()) return at->second;
    }
    // A failure returns here and isn't remembered, so the next call tries again.
    const std::optional<double> duration = TRY(probe(path, kind, file));
    std::lock_guard guard(lock);
    // Files that changed leave their old keys behind. Emptying the whole table keeps it bounded,
    // at the cost of probing again.
    if (known.size() >= max_probed) known.clear();
    known.emplace(key, duration);
    return duration;
}

}  // namespace app
