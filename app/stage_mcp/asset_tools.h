// The fonts, pictures, films and sounds that the open film can use.
#pragma once

#include "stage_session/tool.h"

namespace app {

ToolResult<stage::JsonValue> stage_assets(ToolCall& call);
ToolResult<stage::JsonValue> stage_import(ToolCall& call);

}  // namespace app
