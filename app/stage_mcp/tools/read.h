// The tools that read the open film, and the list of saved ones.
#pragma once

#include "stage_session/tool.h"

namespace app {

// From the first to the end of the last scene, in seconds; null when that isn't finite.
stage::JsonValue film_duration(const stage::Project& project);

// Replaces every "keys" by their number, in "key_count".
void json_strip_keys_to_count(stage::JsonValue& value);

}  // namespace app
