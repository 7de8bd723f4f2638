// Commands with which pages manage the user's agents.
#pragma once

#include "command/command.h"

namespace app {

extern const std::span<const CommandRow> agent_account_commands;

}  // namespace app
