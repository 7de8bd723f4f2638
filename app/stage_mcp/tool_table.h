// Joins the stage's tools from all folders, and calls them.
#pragma once

#include "stage_session/tool.h"

namespace app {

// Each name is unique. The shell keeps one table in the program's state.
class ToolTable {
  public:
    explicit ToolTable(std::span<const std::span<const ToolRow>> lists);
    // Returns null if there is no such tool, or if it can't be called by that road.
    const ToolRow* find(std::string_view name, Road road) const;

  private:
    std::vector<ToolRow> rows_;  // sorted by name
};

// The rows of this folder. Each list is at the end of the file with its tools.
extern const std::span<const ToolRow> stage_read_tools, stage_key_tools, stage_help_tools, stage_guide_tools,
    stage_check_tools, stage_asset_tools, stage_view_tools, stage_session_tools, stage_compose_tools;
std::vector<std::span<const ToolRow>> stage_document_tools();

// The commands stage_document, stage_sample and so on.
extern const std::span<const CommandRow> stage_document_commands;

// For pages: returns the tool's own value.
ToolResult<stage::JsonValue> dispatch_stage_document_tool(App& app, StageSession& session,
                                                          std::string_view name, stage::JsonValue args);

// For agents: `context` belongs to the conversation and may be null. If it has "read_only", only reading
// tools are allowed.
ToolOutcome call_stage_tool(App& app, std::string_view name, stage::JsonValue args, stage::JsonValue context);

}  // namespace app
