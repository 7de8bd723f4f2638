// What pages ask for when they make a film of pictures.
#pragma once

#include "command/life.h"

namespace app {

extern const std::span<const CommandRow> pushed_film_commands;

extern const FolderLife design_film_life;

}  // namespace app
