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

// All tools but those for exports and views.
extern const std::span<const ToolRow> stage_document_tools;
// stage_document, stage_sample, …
extern const std::span<const CommandRow> stage_document_commands;

// The way of pages: the tool's own value.
ToolResult<stage::JsonValue> dispatch_stage_document_tool(App& app, StageSession& session,
                                                          std::string_view name, stage::JsonValue args);

// The way of agents. `context` is that of the conversation, or null: one with "read_only" can only read.
ToolOutcome call_stage_tool(App& app, std::string_view name, stage::JsonValue args, stage::JsonValue context);

}  // namespace app
