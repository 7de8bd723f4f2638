// Copies the user's own files into the library, which then doesn't need the originals.
#pragma once

#include "editor_sound/store.h"

namespace app {

// Some formats would end the page that plays them, and films made of layers don't read them. They are
// converted when they come in, but the libraries of earlier versions still contain them. Returns the bytes of
// a file, converted if necessary. The result is kept until the sound is removed.
SoundAnswer<std::string> playable_sound(const std::filesystem::path& path);

SoundAnswer<SoundEntry> import_sound(const std::filesystem::path& path, const std::string& kind);

}  // namespace app
