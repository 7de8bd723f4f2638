// Tools that change the open film.
#pragma once

#include "stage_session/tool.h"

namespace app {

// Limits for a single call. Pages may send more than agents, since people select many layers at once. Even
// longer lists are sent as an import without files (max_import_commands).
constexpr size_t max_tool_commands = 128, max_cursor_commands = 1026;

ToolResult<stage::JsonValue> stage_batch(ToolCall& call);

}  // namespace app
