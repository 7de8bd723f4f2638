// Finds the files of the open film's media.
#pragma once

#include <filesystem>

#include "command/command.h"
#include "stage-doc/records/records.h"

namespace app {

struct MediaSource {
    std::filesystem::path path;
    stage::MediaKind kind = {};
};
// `id` belongs to the medium. The error is a text for users.
stage::Result<MediaSource, std::string> resolve_media_source(const Caller& caller, const std::string& id);

}  // namespace app
