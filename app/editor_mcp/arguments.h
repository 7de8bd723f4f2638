// Reads what agents send to the timeline's tools. Models write numbers as texts, invent names and mix up
// units. What is meant is plain or the call is refused, so that nothing else is ever stored.
#pragma once

#include "editor_mcp/editor_tool.h"

namespace app {

// Returns the arguments in the types that the catalogue names: "12" becomes 12, and null counts as absent. A
// refusal names the place, what was given and what is allowed there.
EditorToolAnswer<stage::JsonValue> read_tool_arguments(std::string_view tool, stage::JsonValue args);

}  // namespace app
