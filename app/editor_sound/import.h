// The user's own files become sounds of the library, which no longer needs them.
#pragma once

#include "editor_sound/store.h"

namespace app {

SoundAnswer<SoundEntry> import_sound(const std::filesystem::path& path, const std::string& kind);

}  // namespace app
