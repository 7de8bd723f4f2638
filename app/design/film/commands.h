// What pages ask for when they make a film of pictures.
#pragma once

#include "command/command.h"

namespace app {

extern const std::span<const CommandRow> pushed_film_commands;

// What there is of them goes.
void cancel_pushed_films();

}  // namespace app
