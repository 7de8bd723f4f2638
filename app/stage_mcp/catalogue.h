// What agents are told about each tool: its description and the form of its arguments.
#pragma once

#include "base/json/value.h"

namespace app {

// Does it edit past the cursors with which an agent draws along?
bool is_stage_edit_tool(std::string_view name);

// All tools of the stage as "tools/list" gives them, in their order. Conversations in which a person draws
// along get none that edits past the cursors.
stage::JsonValue::Array stage_tool_catalog(bool live_cursor = false);

// Puts what several tools share in the place of its name: "@limit".
void fill_in_shared(stage::JsonValue& value, const stage::JsonValue::Object& shared);

// Of all edit commands, in the order of their help.
stage::JsonValue::Array operation_names();

}  // namespace app
