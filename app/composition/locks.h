// Which edits of agents a lock forbids. They are the same as for people.
#pragma once

#include "composition/composition.h"

namespace app {

// Whether two values mean the same, however their numbers are written. Many clients send 54.0 back as 54.
bool is_same_value(const stage::JsonValue& a, const stage::JsonValue& b);

// Refuses an edit that changes or removes a locked clip, unless it unlocks it. Clips that are linked to a
// locked one stay where they are, so that sound and picture stay in time.
SceneAnswer<void> check_locks(const stage::JsonValue& before, const stage::JsonValue& after);

}  // namespace app
