// Answers as agents get them: compact texts of a bounded size.
#pragma once

#include "stage_session/tool.h"

namespace app {

constexpr size_t max_reply_bytes = 65536;  // an agent reads all of it, so more would only cost it its memory

// The error as it is; one that is too long keeps its code, the head of its message and its hint.
std::string stage_error_reply_text(const ToolError& error);

// A tool's answer. Of an edit with too many changes their number is told; other long ones are refused.
ToolResult<std::string> stage_reply_text(const ToolRow& row, stage::JsonValue value);

}  // namespace app
