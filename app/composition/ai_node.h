// Clips as models write them into their answers.
#pragma once

#include "composition/composition.h"

namespace app {

// A whole clip out of whatever the answer holds: what is missing or of another type gets its default.
stage::JsonValue::Object read_ai_node(const stage::JsonValue& node);
stage::JsonValue::Object read_ai_keyframe(const stage::JsonValue& key);

}  // namespace app
