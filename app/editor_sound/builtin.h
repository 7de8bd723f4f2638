// Sounds that the program makes itself. They are files only once somebody has asked for them.
#pragma once

#include "editor_sound/store.h"

namespace app {

// The sound of any key: "sfx:pop", "bgm:tech:30" with its length in seconds, or one of the library's own.
SoundAnswer<SoundEntry> make_builtin_sound(const std::string& key);

}  // namespace app
