// Lets unseen windows draw the frames of a film and feeds them to ffmpeg.
#pragma once

#include "editor_render/entry.h"

namespace app {

// `command` reads the frames from its standard input. The name of the encoder is shown to people.
RenderResult run_encoder_pipeline(RenderEntry& entry, stage::ChildCommand command, std::string_view encoder);

// Any other run of ffmpeg. Its failure is told by `message` with ffmpeg's last words.
RenderResult run_ffmpeg_to_end(const RenderEntry& entry, stage::ChildCommand command,
                               std::string_view message);

}  // namespace app
