// The keys of one animated property.
#pragma once

#include "stage_session/tool.h"

namespace app {

ToolResult<stage::JsonValue> stage_keys(ToolCall& call);

}  // namespace app
