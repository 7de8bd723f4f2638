// Single frames of videos, for components that contain a video.
#pragma once

#include "command/command.h"

namespace app {

// Closes the last video, because its file may have changed.
void forget_html_video(App& app);

// stage_html_video, stage_html_first_visible
extern const std::span<const CommandRow> html_frame_commands;

}  // namespace app
