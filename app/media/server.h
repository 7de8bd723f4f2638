// Serves media to pages at addresses such as http://127.0.0.1:PORT/… Each address is signed with a key of
// this process, so the server answers only addresses that the program itself made.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "base/result.h"

namespace app {

struct MediaServerHandle {
    uint16_t port = 0;
    // The same server, for films that play. Web views open only six connections to a port, and keep one for
    // each paused film.
    uint16_t playing_port = 0;
    std::string key;  // 32 random bytes
};
// The first call starts the server, which runs as long as the program. `videos` is the folder of video jobs.
stage::Result<MediaServerHandle, std::string> media_server_ensure(const std::filesystem::path& videos);
// Uses the folder of video jobs in the application's data.
stage::Result<MediaServerHandle, std::string> media_server_ensure();
uint16_t media_server_port();  // 0 if the server isn't running

// `scope` is "job" for the id of a video job, or "editor" for the id of a media library item.
std::string media_url_signature(std::string_view key, std::string_view scope, std::string_view value);

bool is_video_job_id(std::string_view id);
// Whether the text is a valid id for projects of the timeline and for what belongs to them.
bool is_store_id(std::string_view id);
// Returns the playable video in a job's folder.
std::optional<std::filesystem::path> video_job_media_file(const std::filesystem::path& folder);

// Reads a value from a query such as "a=1&b=2".
std::optional<std::string_view> media_query_value(std::string_view query, std::string_view name);
double media_query_number(std::string_view query, std::string_view name, double otherwise);

}  // namespace app
