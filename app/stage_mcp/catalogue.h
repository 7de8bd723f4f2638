// What agents are told about each tool: its description and the form of its arguments.
#pragma once

#include "base/json/value.h"

namespace app {

// Does it edit past the cursors with which an agent draws along?
bool is_stage_edit_tool(std::string_view name);

// What the program itself takes from a tool's entry. Its row, the lists for agents that may only read and the
// pages' names follow from it.
struct ToolEntry {
    std::string_view name, title;  // the title is for people
    bool reads = false;            // changes neither the film nor its files
    std::vector<std::string_view> keys = {};
};
std::vector<ToolEntry> tool_entries(const stage::JsonValue::Array& tools);  // which must stay
const std::vector<ToolEntry>& stage_tool_entries();

// All tools of the stage as "tools/list" gives them, in their order. Conversations in which a person draws
// along get none that edits past the cursors.
stage::JsonValue::Array stage_tool_catalog(bool live_cursor = false);

// Puts what several tools share in the place of its name: "@limit".
void fill_in_shared(stage::JsonValue& value, const stage::JsonValue::Object& shared);

// Of all edit commands, in the order of their help.
stage::JsonValue::Array operation_names();

}  // namespace app
