// What the pages of designs and of the timeline ask about installed fonts.
#pragma once

#include "command/command.h"

namespace app {

extern const std::span<const CommandRow> design_font_commands;

}  // namespace app
