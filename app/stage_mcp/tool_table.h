// The stage's tools, joined from all folders, and the way to them.
#pragma once

#include "stage_session/tool.h"

namespace app {

// Each name once. The shell keeps one in the program's state.
class ToolTable {
  public:
    explicit ToolTable(std::span<const std::span<const ToolRow>> lists);
    // nullptr when no tool of that name is open to that road.
    const ToolRow* find(std::string_view name, Road road) const;

  private:
    std::vector<ToolRow> rows_;  // by name
};

// The rows of this folder, each list at the end of the file with its tools.
extern const std::span<const ToolRow> stage_read_tools, stage_key_tools, stage_help_tools, stage_guide_tools,
    stage_check_tools, stage_asset_tools, stage_view_tools, stage_session_tools, stage_compose_tools;
std::vector<std::span<const ToolRow>> stage_document_tools();

// stage_document, stage_sample, …
extern const std::span<const CommandRow> stage_document_commands;

// The way of pages: the tool's own value.
ToolResult<stage::JsonValue> dispatch_stage_document_tool(App& app, StageSession& session,
                                                          std::string_view name, stage::JsonValue args);

// The way of agents. `context` is that of the conversation, or null: one with "read_only" can only read.
ToolOutcome call_stage_tool(App& app, std::string_view name, stage::JsonValue args, stage::JsonValue context);

}  // namespace app
