// Adds or changes a clip, as `upsert_node` does for agents.
#pragma once

#include "editor_mcp/editor_tool.h"

namespace app {

// The answer has the clip in "node".
EditorToolAnswer<stage::JsonValue> put_clip(App& app, const stage::JsonValue& args);

}  // namespace app
