// Turns compositions into edits.
#pragma once

#include "stage_mcp/tools/compose_input.h"
#include "stage_session/tool.h"

namespace app {

// Returns the arguments for "stage_batch". If the film has no font, it gets `font`, the path of the default
// one.
ToolResult<stage::JsonValue::Object> compose_commands(const compose::Composition& composition,
                                                      const stage::Project& project,
                                                      const std::optional<std::string>& font);

}  // namespace app
