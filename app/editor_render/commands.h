/*
 * Offers the handlers for exports and stills as one table.
 */
#pragma once

#include "command/command.h"

namespace app {

extern const std::span<const CommandRow> editor_render_commands;

}  // namespace app
