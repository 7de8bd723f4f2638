// The shell's own named commands.
#pragma once

#include "command/command.h"

namespace app {

extern const std::span<const CommandRow> shell_commands;

}  // namespace app
