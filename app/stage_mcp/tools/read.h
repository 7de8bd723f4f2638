// Tools that read the open film or list saved ones.
#pragma once

#include "stage_session/tool.h"

namespace app {

// Returns the seconds from the start of the first to the end of the last scene, or null if that isn't finite.
stage::JsonValue film_duration(const stage::Project& project);

// Replaces each "keys" with "key_count", the number of keys.
void json_strip_keys_to_count(stage::JsonValue& value);

}  // namespace app
