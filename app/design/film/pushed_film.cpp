/*
 * Encodes JPEG pictures into an H.264 MP4 by piping them to an FFmpeg child process. begin()
 * creates a temporary file in the film's folder and starts the encoder on it, push() writes
 * pictures to the encoder's input, and finish() closes that input, waits for the exit and moves
 * the file to its place. Until that move, an older film at the path stays as it was. Pushes must
 * come before finish(), which ends the input for good.
 */
#include "design/film/pushed_film.h"

#include <algorithm>

#include "base/message.h"
#include "base/text/unicode.h"
#include "files/tool_error.h"
#include "media/pictures.h"
#include "system/run_tool.h"
#include "system/tools.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

std::vector<std::string> pushed_film_arguments(const PushedFilmSettings& settings,
                                               const std::string& target) {
    // The lower limit is applied before the lowest bit is cleared. As 320 is even, clearing it
    // can't take a side below the limit: 0 gives 320, 321 gives 320 and 1081 gives 1080.
    constexpr uint32_t least_side = 320, min_fps = 12, max_fps = 120;
    const uint32_t width = std::max(settings.width, least_side) & ~1u;  // H.264 needs even sides
    const uint32_t height = std::max(settings.height, least_side) & ~1u;
    ChildCommand command;
    command.add({"-y", "-f", "image2pipe", "-vcodec", "mjpeg"});
    command.add({"-framerate", std::to_string(std::clamp(settings.fps, min_fps, max_fps)), "-i", "-"});
    if (settings.sound) command.add({"-i", settings.sound->native()});
    // JPEGs come in the colours of old television, which players don't expect of a film. Without exact
    // rounding, white gets darker.
    command.add({"-vf", fill("scale={}:{}:flags=lanczos+accurate_rnd+full_chroma_int:out_color_matrix=bt709:"
                             "out_range=tv,format=yuv420p{}",
                             width, height, film_colors)});
    command.add({"-color_primaries", "bt709", "-color_trc", "bt709", "-colorspace", "bt709"});
    command.add({"-color_range", "tv", "-c:v", "libx264", "-preset", "fast", "-crf", "18"});
    command.add({"-movflags", "+faststart"});
    // The padding adds endless silence and -shortest stops at the end of the pictures, so the film
    // is as long as its pictures whether the sound is shorter or longer.
    if (settings.sound)
        command.add({"-af", "apad", "-c:a", "aac", "-b:a", "192k", "-shortest"});
    else
        command.add({"-an"});
    return command.add({target}).arguments;
}

FilmResult<std::shared_ptr<PushedFilm>> PushedFilm::begin(PushedFilmSettings settings) {
    const auto ffmpeg = find_ffmpeg();
    if (!ffmpeg) return fail(std::string("내장 Sidecar FFmpeg 바이너리를 찾지 못했어요"));
    std::error_code error;
    const fs::path folder = settings.path.parent_path();
    fs::create_directories(folder, error);
    if (error) return fail(io_error_text(error));
    // The temporary file is made beside the film because a rename only works within one file
    // system.
    auto file = TemporaryFile::create(folder, ".tmp-", ".mp4");
    if (!file) return fail(io_error_text(file.error()));
    ChildCommand command = new_tool_command(ffmpeg->string());
    command.arguments = pushed_film_arguments(settings, file->path());
    command.input = true;
    auto encoder = start_child(command);
    if (!encoder) {
        return fail(fill("Sidecar FFmpeg 인코더를 시작하지 못했어요: {}", io_error_text(encoder.error())));
    }
    return std::shared_ptr<PushedFilm>(
        new PushedFilm(std::move(settings.path), *std::move(file), *std::move(encoder)));
}

FilmResult<void> PushedFilm::push(const std::vector<std::string>& pictures) {
    for (const std::string& picture : pictures) {
        const auto written = encoder_.write(std::string_view(picture));
        // A write can return without an error and still yield false. That case has no error code
        // of its own, so it is reported as a broken pipe.
        if (written && *written) continue;
        const auto error = written ? std::make_error_code(std::errc::broken_pipe) : written.error();
        return fail(fill("FFmpeg 프레임 파이프 쓰기 실패: {}", io_error_text(error)));
    }
    return {};
}

FilmResult<void> PushedFilm::finish() {
    // FFmpeg reads pictures until its input ends. Waiting before closing it would leave both
    // processes waiting for each other.
    encoder_.close_input();
    const auto exit = encoder_.wait();
    if (!exit) return fail(io_error_text(exit.error()));
    // A cancelled film ends here too, since a killed encoder hasn't succeeded. Returning before
    // the move keeps the older film.
    if (!exit->succeeded())
        return fail(fill("MP4 인코딩 실패:\n{}", last_lines(to_utf8(exit->error_text), 8)));
    // The content is synced before the move, so that a crash can't leave the final name on a
    // half-written film. Syncing the folder afterwards does the same for the new name itself.
    auto placed = file_.sync();
    if (placed) placed = file_.move_to(path_, true);
    if (!placed) return fail(io_error_text(placed.error()));
    sync_folder(path_.parent_path());
    return {};
}

}  // namespace app
