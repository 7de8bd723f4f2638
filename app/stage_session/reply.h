// Answers for agents: compact text with a limited size.
#pragma once

#include "stage_session/tool.h"

namespace app {

constexpr size_t max_reply_bytes = 65536;  // agents read all of it, so more would only fill their memory

// Returns the error as text. If it is too long, keeps the code, the start of the message, and the hint.
std::string stage_error_reply_text(const ToolError& error);

// Returns a tool's answer as text. If an edit has too many changes, only their number is included. Other long
// answers are errors.
ToolResult<std::string> stage_reply_text(const ToolRow& row, stage::JsonValue value);

}  // namespace app
