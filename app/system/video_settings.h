// "video_settings.json" in the data folder: what users chose for the video library and its back end. Whoever
// reads a member decides what counts when it is missing or of another kind.
#pragma once

#include "base/json/value.h"

namespace app {

// An object, whatever the file holds.
stage::JsonValue read_video_settings();
// Changes one member and keeps all others.
stage::Result<void, std::string> put_video_setting(std::string_view key, stage::JsonValue value);

}  // namespace app
