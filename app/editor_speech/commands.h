// Commands that find speech and beats in media, and that download the speech model.
#pragma once

#include "command/command.h"

namespace app {

// stage_speech, editor_speech, editor_beats, video_model_download
extern const std::span<const CommandRow> speech_commands;

}  // namespace app
