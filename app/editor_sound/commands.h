// Commands for pages about the sound library.
#pragma once

#include "command/command.h"

namespace app {

extern const std::span<const CommandRow> sound_library_commands;
extern const std::span<const CommandRow> sound_making_commands;

}  // namespace app
