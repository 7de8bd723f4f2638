// Media for pages, which play and show them by address: http://127.0.0.1:PORT/… Each address is signed with a
// key of this process, so only what the program itself handed out is answered.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "base/result.h"

namespace app {

struct MediaServerHandle {
    uint16_t port = 0;
    std::string key;  // 32 random bytes
};
// Started by the first call, with the folder of the video jobs; runs as long as the program.
stage::Result<MediaServerHandle, std::string> media_server_ensure(const std::filesystem::path& videos);
// That folder of the application's data.
stage::Result<MediaServerHandle, std::string> media_server_ensure();
uint16_t media_server_port();  // 0 while it doesn't run

// The scope is "job" for a video job's id, "editor" for the id of an item of the media library.
std::string media_url_signature(std::string_view key, std::string_view scope, std::string_view value);

bool is_video_job_id(std::string_view id);
// Of a project of the timeline, and of what belongs to it.
bool is_store_id(std::string_view id);
// The playable video of a job's folder.
std::optional<std::filesystem::path> video_job_media_file(const std::filesystem::path& folder);

// Of "a=1&b=2".
std::optional<std::string_view> media_query_value(std::string_view query, std::string_view name);
double media_query_number(std::string_view query, std::string_view name, double otherwise);

}  // namespace app
