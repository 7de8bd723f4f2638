// Single frames of videos, for components that show one.
#pragma once

#include "command/command.h"

namespace app {

// The video that was read last is opened anew: its file may have changed.
void forget_html_video(App& app);

// stage_html_video, stage_html_first_visible
extern const std::span<const CommandRow> html_frame_commands;

}  // namespace app
