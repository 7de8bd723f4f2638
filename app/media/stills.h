// Picture files as the web view can show them, and which of them are little films.
#pragma once

#include "media/cache.h"
#include "stage-core/pixels.h"
#include "stage-media/picture.h"

namespace app {

// Animated GIF, PNG, WebP and AVIF.
bool is_animation(const std::filesystem::path& file);

// Upright and in sRGB; photos of a hundred megapixels at half their size. A file that isn't whole is refused.
stage::MediaResult<stage::DecodedImage> read_still(const std::filesystem::path& file);
// As it is shown.
std::optional<stage::FrameSize> read_still_size(const std::filesystem::path& file);

// Whether the web view shows the file itself, in its right colours.
bool is_shown_by_itself(const std::filesystem::path& file);
// Else this: a JPEG, or a PNG where something shines through.
CachedBytes shown_still_cached(const MediaJob& job, const std::filesystem::path& folder);

}  // namespace app
