// Downloads films from the web with yt-dlp, which the user must install. Errors are texts for users.
#pragma once

#include <chrono>
#include <filesystem>
#include <functional>
#include <optional>

#include "base/json/value.h"
#include "video_store/query.h"

namespace app {

// Longer videos, and live broadcasts, would take days to analyse.
constexpr double max_video_seconds = 24 * 60 * 60;

struct VideoDownload {
    std::filesystem::path program, ffmpeg;
    std::string cookies_browser;  // the browser whose login may be used; empty: none
    std::filesystem::path folder;
    std::string address;
    // Whether a site that sends next to nothing for so long should make room for others
    std::function<bool()> others_wait = [] { return false; };
    std::chrono::seconds patience = std::chrono::minutes(2);
};
struct DownloadedVideo {
    std::filesystem::path file;
    stage::JsonValue info;  // what the site says about it; {} if that can't be read
};
// `progress` gets the downloaded fraction from 0 to 1, perhaps first for the picture and then for the sound.
// Continues interrupted downloads in the folder. Returns nothing if it made room for others.
VideoAnswer<std::optional<DownloadedVideo>> download_video(const VideoDownload& download,
                                                           const std::function<void(double)>& progress);
// Returns what the site says about the film in a job's folder.
stage::JsonValue read_video_info(const std::filesystem::path& folder);
// Removes partial downloads that won't be continued.
void remove_unfinished_downloads(const std::filesystem::path& folder);

// Prepares a folder for a tool's pattern of file names, in which "%" has a special meaning.
std::string in_name_pattern(const std::filesystem::path& folder);

}  // namespace app
