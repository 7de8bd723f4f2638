/*
 * Offers the commands for the backend as one table.
 */
#pragma once

#include "command/command.h"

namespace app {

extern const std::span<const CommandRow> backend_commands;

}  // namespace app
