// Tools that change the open film.
#pragma once

#include "stage_session/tool.h"

namespace app {

// Limits for a single call. Pages may send more than agents, as they draw for them. People's edits come as
// imports without files (max_import_commands).
constexpr size_t max_tool_commands = 128, max_cursor_commands = 1026;

ToolResult<stage::JsonValue> stage_batch(ToolCall& call);

}  // namespace app
