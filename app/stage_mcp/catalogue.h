// Describes each tool for agents, including the form of its arguments.
#pragma once

#include "base/json/value.h"

namespace app {

// Whether the tool edits without the cursors by which an agent draws along with the user.
bool is_stage_edit_tool(std::string_view name);

// The parts of a tool's entry that the program itself uses. The tool's row, the lists for read-only agents
// and the names in pages are derived from them.
struct ToolEntry {
    std::string_view name, title;  // the title is for people
    bool reads = false;            // changes neither the film nor its files
    std::vector<std::string_view> keys = {};
};
std::vector<ToolEntry> tool_entries(const stage::JsonValue::Array& tools);  // `tools` must outlive the result
const std::vector<ToolEntry>& stage_tool_entries();

// Returns all tools of the stage in the form and order of "tools/list". With `live_cursor`, leaves out those
// that edit without the cursors.
stage::JsonValue::Array stage_tool_catalog(bool live_cursor = false);

// Replaces names such as "@limit" with the values that several tools share.
void fill_in_shared(stage::JsonValue& value, const stage::JsonValue::Object& shared);

// Returns the names of all edit commands, in the order of their help.
stage::JsonValue::Array operation_names();

}  // namespace app
