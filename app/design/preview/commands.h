// What the design page asks for its canvas.
#pragma once

#include "command/command.h"

namespace app {

extern const std::span<const CommandRow> design_preview_commands;

}  // namespace app
