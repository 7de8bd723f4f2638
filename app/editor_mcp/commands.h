// What the page of the tool server asks.
#pragma once

#include "command/command.h"

namespace app {

extern const std::span<const CommandRow> editor_mcp_commands;

}  // namespace app
