// What a timeline shows of a medium: a strip of its pictures, its sound's outline, a small picture. Each is
// made once for each state of its file.
#pragma once

#include "media/cache.h"

namespace app {

// A strip of 60 pictures side by side, as JPEG; 72 pixels high.
CachedBytes editor_filmstrip_cached(const MediaJob& job, const std::filesystem::path& folder);
// A byte for each 10 ms of sound, 255 at full scale.
CachedBytes media_peaks_cached(const MediaJob& job, const std::filesystem::path& folder);
// A PNG of at most 480 pixels a side.
CachedBytes editor_thumbnail_cached(const MediaJob& job, const std::filesystem::path& folder);

// Of a picture's file, turned as it is shown and never enlarged; nothing when it can't be read.
std::optional<std::string> make_image_thumbnail_png(const std::filesystem::path& file, double largest_side);

}  // namespace app
