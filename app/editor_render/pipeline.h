// Hidden windows draw the frames of a film, which are then sent to ffmpeg.
#pragma once

#include "editor_render/entry.h"

namespace app {

// `command` must read frames from its standard input. `encoder` is the name that people see.
RenderResult run_encoder_pipeline(RenderEntry& entry, stage::ChildCommand command, std::string_view encoder);

// Runs ffmpeg for anything else. If it fails, the error is `message` followed by ffmpeg's last lines.
RenderResult run_ffmpeg_to_end(const RenderEntry& entry, stage::ChildCommand command,
                               std::string_view message);

}  // namespace app
