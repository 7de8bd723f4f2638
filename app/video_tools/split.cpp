/*
 * Runs ffmpeg on a film to leave its sound, its picture and a still for each second in a job's
 * folder. The two copies and the stills all start from film_command, and a command that fails
 * comes back as a text for the caller. Nothing is kept in memory between calls: the fixed file
 * names in the folder are the only shared state, and the lookup functions below find the results
 * again by those names.
 */
#include "video_tools/split.h"

#include "base/message.h"
#include "media/probe.h"
#include "system/run_tool.h"
#include "system/tools.h"
#include "video_tools/download.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

constexpr uintmax_t empty_sound = 200;  // a header with almost nothing after it

VideoAnswer<void> copy_picture(const fs::path& video, const fs::path& to) {
    ChildCommand command = TRY(film_command(video));
    command.add({"-an", "-c:v", "copy", to.native()});
    TRY(run_tool_capture(std::move(command), "영상 분리"));
    return {};
}

VideoAnswer<void> copy_sound(const fs::path& video, const fs::path& to) {
    ChildCommand command = TRY(film_command(video));
    command.add({"-map", "0:a:0", "-af", sound_in_time, "-ac", "1", "-ar", "16000", "-c:a", "pcm_s16le",
                 to.native()});
    TRY(run_tool_capture(std::move(command), "소리 분리"));
    return {};
}

}  // namespace

VideoAnswer<ChildCommand> film_command(const fs::path& film, std::initializer_list<std::string_view> before) {
    ChildCommand command = TRY(media_command(film, before));
    command.add({"-hide_banner"});  // the last lines are shown if it fails, and should be about the film
    return for_library(std::move(command));
}

bool has_job_sound(const fs::path& folder) {
    std::error_code error;
    // For a missing file the size is the largest possible number, which would pass as sound, so
    // the error has to be checked as well.
    const uintmax_t size = fs::file_size(folder / "audio.wav", error);
    return !error && size > empty_sound;
}

VideoAnswer<bool> split_audio_video(const fs::path& video, const fs::path& folder) {
    std::error_code ignored;
    fs::remove(folder / "audio.wav", ignored);  // from an earlier film
    // A film without sound makes copy_sound fail, since "0:a:0" then matches no stream. That
    // counts as the answer false and not as an error.
    const bool has_sound = copy_sound(video, folder / "audio.wav") && has_job_sound(folder);
    if (!copy_picture(video, folder / "video_only.mp4")) {
        fs::remove(folder / "video_only.mp4", ignored);
        // Matroska holds codecs that MP4 refuses. The broken MP4 is removed first because
        // find_job_video_file would prefer it.
        const auto copied = copy_picture(video, folder / "video_only.mkv");
        if (!copied) return fail(fill("{}\n{}", film_fault(video), copied.error()));
    }
    return has_sound;
}

VideoAnswer<size_t> extract_frames(const fs::path& video, const fs::path& folder) {
    const fs::path frames = folder / "frames";
    std::error_code error;
    fs::remove_all(frames, error);
    fs::create_directories(frames, error);
    if (error) return fail(error.message());
    ChildCommand command = TRY(film_command(video));
    // Small films aren't enlarged, and -2 keeps the height even: 1440 x 1080 becomes 720 x 540.
    command.add({"-vf", "fps=1,scale='min(720,iw)':-2", "-q:v", "3", in_name_pattern(frames) + "/%06d.jpg"});
    TRY(run_tool_capture(std::move(command), "프레임 추출"));
    return count_dir_entries(frames);
}

fs::path frame_file_path(const fs::path& frames, uint64_t second) {
    const std::string number = std::to_string(second + 1);
    // ffmpeg numbers the stills from 1, so second 41 is "000042.jpg".
    return frames / fill("{}{}.jpg", std::string(6 - std::min<size_t>(6, number.size()), '0'), number);
}

size_t count_dir_entries(const fs::path& folder) {
    std::error_code error;
    size_t count = 0;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error))
        ++count;
    return count;
}

std::optional<fs::path> find_job_video_file(const fs::path& folder) {
    std::error_code error;
    for (const char* name : {"video.mp4", "video_only.mp4", "video.mkv", "video_only.mkv", "video.webm"}) {
        if (fs::is_regular_file(folder / name, error)) return folder / name;
    }
    return std::nullopt;
}

}  // namespace app
