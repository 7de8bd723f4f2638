// Commands of the film's editor for everything except the film itself.
#pragma once

#include "command/command.h"

namespace app {

// stage_export, stage_output
extern const std::span<const CommandRow> stage_output_commands;
// stage_audio, stage_audio_duration, stage_waveform
extern const std::span<const CommandRow> stage_sound_commands;
// stage_media_info, stage_media_thumbnail
extern const std::span<const CommandRow> stage_media_commands;
// stage_scene_thumbnail, stage_rgb_histogram
extern const std::span<const CommandRow> stage_picture_commands;

}  // namespace app
