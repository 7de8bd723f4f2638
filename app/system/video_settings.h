// "video_settings.json" in the data folder holds the user's choices for the video library and its back end.
// Whoever reads a member decides what to do if it is missing or invalid.
#pragma once

#include "base/json/value.h"

namespace app {

// Returns an object, whatever the file contains.
stage::JsonValue read_video_settings();
// Changes one member and keeps the others.
stage::Result<void, std::string> put_video_setting(std::string_view key, stage::JsonValue value);

}  // namespace app
