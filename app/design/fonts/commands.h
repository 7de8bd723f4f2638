// The commands that the design page and the timeline use for fonts.
#pragma once

#include "command/command.h"

namespace app {

extern const std::span<const CommandRow> design_font_commands;

}  // namespace app
