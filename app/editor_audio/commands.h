// The timeline page's commands for the sound engine, which starts when it is first needed.
#pragma once

#include "command/life.h"

namespace app {

// editor_audio_open, _close, _plan, _transport, _volume, _report, _stats
extern const std::span<const CommandRow> editor_audio_commands;

extern const FolderLife editor_audio_life;

// Returns the same as the command `editor_audio_stats`.
std::string audio_stats_text(App& app);

}  // namespace app
