// The commands that pages use to make a film from pictures.
#pragma once

#include "command/life.h"

namespace app {

extern const std::span<const CommandRow> pushed_film_commands;

extern const FolderLife design_film_life;

}  // namespace app
