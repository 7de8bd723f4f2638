// A film's sound, its picture alone, and a still for each second, as files of its job. Errors are texts for
// users.
#pragma once

#include <filesystem>

#include "base/process/process.h"
#include "video_store/query.h"

namespace app {

// "audio.wav", for whoever hears speech, and "video_only.mp4" or ".mkv". Whether there is any sound.
VideoAnswer<bool> split_audio_video(const std::filesystem::path& video, const std::filesystem::path& folder);
bool has_job_sound(const std::filesystem::path& folder);

// Into its empty folder "frames"; how many there are.
VideoAnswer<size_t> extract_frames(const std::filesystem::path& video, const std::filesystem::path& folder);
// The still of a second, which may be missing.
std::filesystem::path frame_file_path(const std::filesystem::path& frames, uint64_t second);

// Every entry counts.
size_t count_dir_entries(const std::filesystem::path& folder);

// The film that lies in a job's folder: one with sound, where there is one.
std::optional<std::filesystem::path> find_job_video_file(const std::filesystem::path& folder);

// ffmpeg with a film as its input, as part of the library's work.
VideoAnswer<stage::ChildCommand> film_command(const std::filesystem::path& film,
                                              std::initializer_list<std::string_view> before = {"-y"});

}  // namespace app
