// The tools that change the open film.
#pragma once

#include "stage_session/tool.h"

namespace app {

// Of one call. People select more than agents write: their page may send more, and what is longer still as an
// import without files (max_import_commands).
constexpr size_t max_tool_commands = 128, max_cursor_commands = 1026;

ToolResult<stage::JsonValue> stage_batch(ToolCall& call);

}  // namespace app
