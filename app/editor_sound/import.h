// Copies the user's own files into the library, which then doesn't need the originals.
#pragma once

#include "editor_sound/store.h"

namespace app {

SoundAnswer<SoundEntry> import_sound(const std::filesystem::path& path, const std::string& kind);

}  // namespace app
