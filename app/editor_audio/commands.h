// What the timeline's page asks of the sound engine, which starts with the first of them that needs it.
#pragma once

#include "command/life.h"

namespace app {

// editor_audio_open, _close, _plan, _transport, _volume, _report, _stats
extern const std::span<const CommandRow> editor_audio_commands;

extern const FolderLife editor_audio_life;

// The same as editor_audio_stats answers.
std::string audio_stats_text(App& app);

}  // namespace app
