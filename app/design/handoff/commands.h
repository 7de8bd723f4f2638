// The commands that the design page uses to send something to the film.
#pragma once

#include "command/command.h"

namespace app {

extern const std::span<const CommandRow> design_handoff_commands;

}  // namespace app
