// The tools at the general address: those of the timeline editor, then the stage's.
#pragma once

#include "base/json/value.h"

namespace app {

stage::JsonValue::Array editor_mcp_tool_catalog();

}  // namespace app
