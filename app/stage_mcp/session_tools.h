// The tools that change the open film.
#pragma once

#include "stage_session/tool.h"

namespace app {

constexpr size_t max_batch_commands = 128;

ToolResult<stage::JsonValue> stage_new(ToolCall& call);
ToolResult<stage::JsonValue> stage_open(ToolCall& call);
ToolResult<stage::JsonValue> stage_save(ToolCall& call);
ToolResult<stage::JsonValue> stage_undo(ToolCall& call);
ToolResult<stage::JsonValue> stage_redo(ToolCall& call);
ToolResult<stage::JsonValue> stage_seek_history(ToolCall& call);
ToolResult<stage::JsonValue> stage_apply(ToolCall& call);
ToolResult<stage::JsonValue> stage_batch(ToolCall& call);
ToolResult<stage::JsonValue> stage_cursor_batch(ToolCall& call);

}  // namespace app
