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

// `context` is that of an agent's conversation.
ToolResult<stage::JsonValue> dispatch_stage_document_tool(App& app, StageSession& session, Road road,
                                                          std::string_view name, stage::JsonValue args,
                                                          stage::JsonValue context = {});

}  // namespace app
