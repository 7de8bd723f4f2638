// ffmpeg as a child process.
#pragma once

#include "base/process/process.h"
#include "stage-media/error.h"

namespace stage {

// What every operation needs that runs ffmpeg: the program, and who may stop it.
struct Ffmpeg {
    std::filesystem::path program;  // as found by locate_ffmpeg
    std::shared_ptr<CancelToken> cancel = nullptr;
};

// Finds a working ffmpeg: the given path alone, else the one named by STAGE_FFMPEG, else the first in PATH.
MediaResult<std::filesystem::path> locate_ffmpeg(const std::optional<std::filesystem::path>& path = {});
// What `locate_ffmpeg` will most likely find, at once: empty when there is nothing. For those who let it work
// while it is still asked whether it is one.
std::filesystem::path guess_ffmpeg();

// With the settings and arguments that every run of ffmpeg begins with.
ChildCommand make_ffmpeg_command(const Ffmpeg& ffmpeg);

// Adds a file as the next input, behind the options that apply to it. Only formats that hold their media
// themselves are read: a playlist would make ffmpeg open other files, which the user never chose.
void add_media_input(ChildCommand& command, const std::filesystem::path& file);
// Fails when a run refused such a file.
MediaResult<void> check_media_format(const ChildExit& exit, const std::filesystem::path& file);

// Waits for the end; a failure quotes the last words of ffmpeg.
MediaResult<void> finish_ffmpeg(ChildProcess process);

}  // namespace stage
