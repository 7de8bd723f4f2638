// The commands that the design page uses for its files.
#pragma once

#include "command/command.h"

namespace app {

extern const std::span<const CommandRow> design_file_commands;

}  // namespace app
