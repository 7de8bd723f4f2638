// Picture files as the web view can show them, and which of them are little films.
#pragma once

#include "media/cache.h"
#include "stage-core/pixels.h"

namespace app {

// Animated GIF, PNG, WebP and AVIF.
bool is_animation(const std::filesystem::path& file);

// As it is shown; nothing for a file that can't be read whole.
std::optional<stage::FrameSize> read_still_size(const std::filesystem::path& file);

// Whether the web view shows the file itself, in its right colours.
bool is_shown_by_itself(const std::filesystem::path& file);
// Else this: a JPEG, or a PNG where something shines through.
CachedBytes shown_still_cached(const MediaJob& job, const std::filesystem::path& folder);

}  // namespace app
