/*
 * Offers the video chat's commands as one table of rows.
 */
#pragma once

#include "command/command.h"

namespace app {

extern const std::span<const CommandRow> video_chat_commands;

}  // namespace app
