// Films from the web, by yt-dlp, which the user installs. Errors are texts for users.
#pragma once

#include <filesystem>
#include <functional>

#include "base/json/value.h"
#include "video_store/query.h"

namespace app {

// Longer ones, and broadcasts that still run, would be read for days.
constexpr double max_video_seconds = 24 * 60 * 60;

struct VideoDownload {
    std::filesystem::path program, ffmpeg;
    std::string cookies_browser;  // whose login it may borrow; empty: none
    std::filesystem::path folder;
    std::string address;
};
struct DownloadedVideo {
    std::filesystem::path file;
    stage::JsonValue info;  // what the site says of it; {} when that can't be read
};
// `progress` gets the part that is there, from 0 to 1, perhaps once for the picture and once for the sound.
// What a broken run left in the folder is used by the next one.
VideoAnswer<DownloadedVideo> download_video(const VideoDownload& download,
                                            const std::function<void(double)>& progress);
// What the site says of the film in a job's folder.
stage::JsonValue read_video_info(const std::filesystem::path& folder);
// Pieces that no run will go on with.
void remove_unfinished_downloads(const std::filesystem::path& folder);

// In a tool's pattern for names of files, where "%" begins a number.
std::string in_name_pattern(const std::filesystem::path& folder);

}  // namespace app
