// Runs ffmpeg as a child process.
#pragma once

#include "base/process/process.h"
#include "stage-media/error.h"

namespace stage {

// Needed by everything that runs ffmpeg: the program and a way to cancel it.
struct Ffmpeg {
    std::filesystem::path program;  // as found by locate_ffmpeg
    std::shared_ptr<CancelToken> cancel = nullptr;
};

// Finds a working ffmpeg. Tries only `path` if it is given, otherwise only STAGE_FFMPEG if that is set,
// otherwise the folders in PATH.
MediaResult<std::filesystem::path> locate_ffmpeg(const std::optional<std::filesystem::path>& path = {});
// Returns at once what `locate_ffmpeg` will most likely find, or an empty path. Callers can start using it
// while `locate_ffmpeg` still checks it.
std::filesystem::path guess_ffmpeg();

// Includes the settings and arguments that every run of ffmpeg needs.
ChildCommand make_ffmpeg_command(const Ffmpeg& ffmpeg);

// Lets ffmpeg pass over damaged places instead of ending there, as players do. It still fails if it can't
// open the file.
void pass_over_damage(ChildCommand& command);

// Adds a file as the next input. Options for this input must come before it. Only formats that contain their
// own media are allowed: a playlist would make ffmpeg open files that the user never chose.
void add_media_input(ChildCommand& command, const std::filesystem::path& file);
// Returns an error if ffmpeg refused the file for that reason.
MediaResult<void> check_media_format(const ChildExit& exit, const std::filesystem::path& file);

// Waits until ffmpeg ends. If it failed, the error contains its last lines.
MediaResult<void> finish_ffmpeg(ChildProcess process);

}  // namespace stage
