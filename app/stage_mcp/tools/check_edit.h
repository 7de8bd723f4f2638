// Edits made by people, who can't see from a list of findings what has stopped their film. So one that would
// leave a film that can't be drawn is refused, and pages can ask beforehand.
#pragma once

#include "stage_session/tool.h"

namespace app {

// Fails with the code "undrawable" and the first new problem as "finding".
EditCondition stays_drawable(const StageSession& session);
// Agents are told about problems instead, so there is no condition for them.
EditCondition condition_for(const ToolCall& call);

// Pages ask while a menu opens. This many take some tenths of a second.
constexpr size_t max_tried_batches = 512, max_tried_commands = 2000;

// Tells for each of several batches whether it would be accepted now. Returns the reasons, or null.
ToolResult<stage::JsonValue> stage_try(ToolCall& call);

}  // namespace app
