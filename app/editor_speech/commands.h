// Speech and beats of the film's and the timeline's media, and what hearing it needs.
#pragma once

#include "command/command.h"

namespace app {

// stage_speech, editor_speech, editor_beats, video_model_download
extern const std::span<const CommandRow> speech_commands;

}  // namespace app
