// The stage's tools. Pages call them through "stage_document", agents through their server; both come to the
// same row.
#pragma once

#include "stage_session/session.h"

namespace app {

enum class Road : uint8_t { Page, Agent };

struct ToolCall {
    App& app;
    StageSession& session;
    Road road;
    std::string_view name;
    stage::JsonValue args;  // an object
};

struct ToolRow {
    std::string_view name;
    bool edits = false;
    // Allowed arguments; none: the handler looks at them itself.
    std::span<const std::string_view> keys = {};
    bool checks_keys = true;
    ToolResult<stage::JsonValue> (*run)(ToolCall& call) = nullptr;
};
std::span<const ToolRow> stage_tools();

ToolResult<stage::JsonValue> dispatch_stage_document_tool(App& app, StageSession& session, Road road,
                                                          std::string_view name, stage::JsonValue args);

}  // namespace app
