// The commands that the design page uses to draw its canvas.
#pragma once

#include "command/command.h"

namespace app {

extern const std::span<const CommandRow> design_preview_commands;

}  // namespace app
