// Commands with which pages manage conversations with agents.
#pragma once

#include "command/command.h"

namespace app {

extern const std::span<const CommandRow> agent_chat_commands;

}  // namespace app
