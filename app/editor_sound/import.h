// Copies the user's own files into the library, which then doesn't need the originals.
#pragma once

#include "editor_sound/store.h"

namespace app {

// Some formats would end the page that plays them, and films made of layers don't read them. Returns the
// sound in another format, or nothing if the file is fine. Of a film, only the sound is kept.
// `is_named_right` tells whether the file's extension can be trusted.
SoundAnswer<std::optional<NewSoundFile>> convert_sound(const std::filesystem::path& path,
                                                       bool is_named_right = true);

SoundAnswer<SoundEntry> import_sound(const std::filesystem::path& path, const std::string& kind);

}  // namespace app
