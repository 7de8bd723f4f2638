// The tools that tell how edits are written.
#pragma once

#include "stage_session/tool.h"

namespace app {

ToolResult<stage::JsonValue> stage_props(ToolCall& call);
ToolResult<stage::JsonValue> stage_help(ToolCall& call);

}  // namespace app
