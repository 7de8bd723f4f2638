// Reads clips from the answers of models.
#pragma once

#include "composition/composition.h"

namespace app {

// Makes a complete clip from whatever the answer holds. Missing members and those of a wrong type get
// defaults.
stage::JsonValue::Object read_ai_node(const stage::JsonValue& node);
stage::JsonValue::Object read_ai_keyframe(const stage::JsonValue& key);

}  // namespace app
