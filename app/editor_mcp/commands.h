// Commands for the page about the tool server.
#pragma once

#include "command/command.h"

namespace app {

extern const std::span<const CommandRow> editor_mcp_commands;

}  // namespace app
