// Makes what the timeline shows of media: a strip of pictures, the outline of the sound and a thumbnail. Each
// is made again only if the file changes.
#pragma once

#include "media/cache.h"

namespace app {

// Returns a JPEG with 60 pictures side by side, at most 72 pixels high.
CachedBytes editor_filmstrip_cached(const MediaJob& job, const std::filesystem::path& folder);
// Returns one byte for each 10 ms of sound, where 255 is full scale.
CachedBytes media_peaks_cached(const MediaJob& job, const std::filesystem::path& folder);
// Returns a PNG of at most 480 pixels on each side.
CachedBytes editor_thumbnail_cached(const MediaJob& job, const std::filesystem::path& folder);

// Turns the picture upright and never enlarges it. Returns nothing if it can't be read.
std::optional<std::string> make_image_thumbnail_png(const std::filesystem::path& file, double largest_side);

}  // namespace app
