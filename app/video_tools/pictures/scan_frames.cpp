/*
 * Gets numbered JPEG pictures of a job's film, with their times in seconds. A default range reuses
 * the stills in "frames" if there are any; otherwise the stretch and rate are limited, ffmpeg
 * writes pictures into "scan_frames", and their times follow from the numbers in the file names.
 * The previous contents of that folder wait beside it. The returned set shares the object that
 * restores them, so `keep_new` must be called before the last owner lets go, or the new pictures
 * are deleted.
 */
#include "video_tools/pictures/scan_frames.h"

#include <algorithm>
#include <cmath>

#include "base/message.h"
#include "media/probe.h"
#include "system/run_tool.h"
#include "system/tools.h"
#include "video_tools/download.h"
#include "video_tools/split.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

// Limits for one run of ffmpeg: the first when no picture is skipped, the second at a chosen rate.
// At 24 fps, 96 pictures last 4 seconds, and at 30 fps so do 120.
constexpr size_t most_source_frames = 96, most_frames = 120;

double round_hundredths(double value) {
    return std::round(value * 100) / 100;
}

// Both "000017.jpg" and "frame_00017.jpg" have the number 17.
std::optional<uint32_t> frame_number(const fs::path& file) {
    if (file.extension() != ".jpg") return std::nullopt;
    const std::string name = file.stem();
    // If the whole name consists of digits, the search returns npos, and adding 1 wraps it to 0,
    // so the number begins at the first character.
    const size_t begin = name.find_last_not_of("0123456789") + 1;
    const auto number = parse_integer(std::string_view(name).substr(begin));
    return number && *number > 0 && *number <= UINT32_MAX ? std::optional(uint32_t(*number)) : std::nullopt;
}

// Calculates times from the numbers, because a clean-up removes some of the pictures.
VideoAnswer<std::vector<ScanFrame>> list_frames(const fs::path& folder, double start, double fps) {
    std::vector<ScanFrame> frames;
    std::error_code error;
    for (fs::directory_iterator file(folder, error), end; !error && file != end; file.increment(error)) {
        // With a start of 3 and 2 fps, picture 4 is at 3 + 3 / 2 = 4.5 seconds, even if picture 3
        // was removed.
        if (const auto number = frame_number(file->path()))
            frames.push_back({round_hundredths(start + (*number - 1) / fps), *number, file->path()});
    }
    if (error) return fail(error.message());
    std::ranges::sort(frames, {}, &ScanFrame::index);
    return frames;
}

VideoAnswer<void> extract(const fs::path& film, const fs::path& folder, const ScanStretch& stretch,
                          double fps) {
    const std::string start = fixed_number(stretch.start, 3), length = fixed_number(stretch.length, 3);
    ChildCommand command = TRY(stretch.start > 0.01 ? film_command(film, {"-y", "-ss", start, "-t", length})
                                                    : film_command(film, {"-y", "-t", length}));
    // Narrower films keep their width. -2 keeps the proportions with an even height, so 1080x1920
    // becomes 720x1280.
    const std::string scale = "scale='min(720,iw)':-2";
    if (fps <= 0) {
        command.add({"-vsync", "0", "-vf", scale, "-frames:v", std::to_string(most_source_frames)});
    } else {
        command.add({"-vf", fill("fps={},{}", fixed_number(fps, 3), scale), "-frames:v",
                     std::to_string(most_frames)});
    }
    command.add({"-q:v", "3", in_name_pattern(folder) + "/frame_%05d.jpg"});
    TRY(run_tool_capture(std::move(command), "사이드카 FFmpeg 프레임 추출"));
    return {};
}

// Returns the frame rate of pictures that were taken without skipping any.
double source_rate(const fs::path& film, size_t count, double length) {
    if (count == most_source_frames) {  // the film has more, so they don't show its rate
        const auto probe = probe_media_file(film);
        if (probe && probe->fps > 0) return probe->fps;
    }
    // 48 pictures from 2 seconds give 24 fps. The lower limit keeps the rate above 0 if there are
    // no pictures, because times are divided by it.
    return std::max(double(count) / length, 1.0);
}

}  // namespace

// ---- The folder

RenewedFolder::RenewedFolder(fs::path folder) : folder_(std::move(folder)), old_(folder_) {
    old_ += ".old";
}

VideoAnswer<std::shared_ptr<RenewedFolder>> RenewedFolder::create(fs::path folder) {
    std::shared_ptr<RenewedFolder> made(new RenewedFolder(std::move(folder)));
    std::error_code error;
    // Exists if an earlier run was interrupted, in which case the folder itself isn't complete.
    if (fs::exists(made->old_, error)) {
        fs::remove_all(made->folder_, error);
    } else if (fs::exists(made->folder_, error)) {
        fs::rename(made->folder_, made->old_, error);
    }
    if (!error) fs::create_directories(made->folder_, error);
    if (error) return fail(error.message());
    return made;
}

void RenewedFolder::keep_new() {
    std::error_code ignored;
    fs::remove_all(old_, ignored);
    is_kept_ = true;
}

// The new folder goes first, because a rename can't replace one that has files in it. If there was
// no earlier folder, the rename fails and nothing is left, as before.
RenewedFolder::~RenewedFolder() {
    if (is_kept_) return;
    std::error_code ignored;
    fs::remove_all(folder_, ignored);
    fs::rename(old_, folder_, ignored);
}

// ---- The pictures

bool ScanRange::is_default() const {
    return std::abs(fps - 1) < 0.01 && !start && !end;
}

// A stretch lasts at least 0.2 seconds. In a film of 10 seconds, a start of 50 becomes 9.8, and an
// end of 2 after a start of 5 becomes 5.2. If all pictures are wanted from 3 on without an end, it
// stops at 7. A duration below 1 counts as 1.
ScanStretch plan_scan_stretch(double duration, const ScanRange& range) {
    const double all = duration >= 1 ? duration : 1;
    const double start = std::min(std::max(range.start.value_or(0), 0.0), std::max(all - 0.2, 0.0));
    const double wanted = range.end.value_or(start + (range.fps <= 0 ? 4.0 : all));
    const double end = std::min(std::max(wanted, start + 0.2), all);
    return {start, end, std::max(end - start, 0.2)};
}

VideoAnswer<ScanFrameSet> extract_scan_frames(const fs::path& folder, double duration,
                                              const ScanRange& range) {
    // Folders are emptied below, and a record could name any folder.
    if (!folder.is_absolute()) return fail(std::string("잘못된 작업이에요"));
    std::error_code error;
    if (range.is_default() && fs::is_directory(folder / "frames", error)) {
        std::vector<ScanFrame> frames = TRY(list_frames(folder / "frames", 0, 1));
        if (!frames.empty())
            return ScanFrameSet{"1fps (전체 썸네일)", folder / "frames", 1, std::move(frames)};
    }
    if (!find_ffmpeg()) return fail(std::string("사이드카 FFmpeg 바이너리를 찾지 못했어요"));
    const auto film = find_job_video_file(folder);
    if (!film) {
        return fail(
            std::string("원본 영상 파일이 정리되어 고밀도 재추출을 할 수 없어요 (기존 1초 프레임은 "
                        "1fps 모드로 분석할 수 있어요)"));
    }
    const ScanStretch stretch = plan_scan_stretch(duration, range);
    const double fps = range.fps > 0 ? std::clamp(range.fps, 0.5, 30.0) : 0;
    ScanFrameSet set;
    // Comes after the checks for ffmpeg and the film, so their failure leaves the earlier pictures
    // alone. From here on, returning an error destroys `set`, which puts them back.
    set.renewed = TRY(RenewedFolder::create(folder / "scan_frames"));
    set.dir = folder / "scan_frames";
    set.label = fill("{} ({}s ~ {}s)", fps > 0 ? fill("{}fps", fps) : std::string("원본 매 1프레임"),
                     fixed_number(stretch.start, 1), fixed_number(stretch.end, 1));
    if (const auto extracted = extract(*film, set.dir, stretch, fps); !extracted)
        return fail(extracted.error());
    const double rate = fps > 0 ? fps : source_rate(*film, count_dir_entries(set.dir), stretch.length);
    auto frames = list_frames(set.dir, stretch.start, rate);
    if (!frames) return fail(frames.error());
    if (frames->empty()) return fail(std::string("추출된 프레임 이미지가 없어요"));
    set.frames = *std::move(frames);
    // Rounded after the times were calculated, because the error would grow with the picture
    // number.
    set.fps = round_hundredths(rate);
    return set;
}

}  // namespace app
