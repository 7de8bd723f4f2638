// Makes picture files showable in the web view, and recognises animations.
#pragma once

#include "media/cache.h"
#include "stage-core/pixels.h"
#include "stage-media/picture.h"

namespace app {

bool is_drawing(const std::filesystem::path& file);  // SVG, which has no pixels

// Recognises animated GIF, PNG, WebP and AVIF files.
bool is_animation(const std::filesystem::path& file);

// Returns the picture upright and in sRGB. Photos of about a hundred megapixels are halved in size.
// Incomplete files are refused.
stage::MediaResult<stage::DecodedImage> read_still(const std::filesystem::path& file);
// Returns the size as shown, after any rotation.
std::optional<stage::FrameSize> read_still_size(const std::filesystem::path& file);

// Whether the web view can show the file itself with the right colours.
bool is_shown_by_itself(const std::filesystem::path& file);
// Returns a version for the web view, halved in size as often as wanted: a JPEG, or a PNG if the picture has
// transparency.
CachedBytes shown_still_cached(const MediaJob& job, const std::filesystem::path& folder, int halvings = 0);

// Returns the same for a PNG, JPEG or WebP file in memory, or nothing if the web view can show the file
// itself.
std::optional<std::string> shown_picture(std::string_view file);

}  // namespace app
