// Lists the tools at the general address: those of the timeline editor, followed by the stage's.
#pragma once

#include "stage_mcp/catalogue.h"

namespace app {

stage::JsonValue::Array editor_mcp_tool_catalog();

const stage::JsonValue::Array& design_tool_catalog();

const std::vector<ToolEntry>& timeline_tool_entries();
// Returns the form of the tool's arguments. It is stricter than the one that agents get, for `arguments.h`.
const stage::JsonValue& timeline_tool_schema(std::string_view tool);
const std::vector<ToolEntry>& design_tool_entries();

}  // namespace app
