// Sounds that the program makes itself. Their files are created when they are first needed.
#pragma once

#include "editor_sound/store.h"

namespace app {

constexpr double longest_music = 600;  // seconds; each minute needs 40 MB while it is made

// Returns the sound for any key: "sfx:pop", "bgm:tech:30" with its length in seconds, or one from the
// library.
SoundAnswer<SoundEntry> make_builtin_sound(const std::string& key);

}  // namespace app
