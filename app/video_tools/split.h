// Splits a film into files of its job: the sound, the picture, and a still for each second. Errors are texts
// for users.
#pragma once

#include <filesystem>

#include "base/process/process.h"
#include "video_store/query.h"

namespace app {

// Writes "audio.wav" for speech recognition, and "video_only.mp4" or ".mkv". Returns whether there is any
// sound.
VideoAnswer<bool> split_audio_video(const std::filesystem::path& video, const std::filesystem::path& folder);
bool has_job_sound(const std::filesystem::path& folder);

// Writes them into the empty folder "frames", and returns their number.
VideoAnswer<size_t> extract_frames(const std::filesystem::path& video, const std::filesystem::path& folder);
// Returns the still of a second, which may not exist.
std::filesystem::path frame_file_path(const std::filesystem::path& frames, uint64_t second);

// Counts all entries, whatever they are.
size_t count_dir_entries(const std::filesystem::path& folder);

// Returns the film in a job's folder, preferably one with sound.
std::optional<std::filesystem::path> find_job_video_file(const std::filesystem::path& folder);

// Returns a command that runs ffmpeg on a film, as part of the library's work.
VideoAnswer<stage::ChildCommand> film_command(const std::filesystem::path& film,
                                              std::initializer_list<std::string_view> before = {"-y"});

}  // namespace app
