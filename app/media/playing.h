// Finds or makes the file that the web view plays of a film, in step with its single pictures. It is the film
// itself or a stand-in that is made once. The space for stand-ins is limited, and films without one are
// played by single pictures.
#pragma once

#include "media/cache.h"

namespace app {

// Whether the web view can decode the film, seeks to the right picture and shows the same colours as exports.
bool plays_by_itself(const MediaProbe& probe);
// Returns the film's stand-in if it exists. It is then kept for at least another day.
std::optional<std::filesystem::path> find_stand_in(const MediaJob& job);
// Makes the stand-in, using all processors. Returns false if it fails.
bool make_stand_in(const MediaJob& job);

// Returns a file with sound that any browser can play: the film itself, or one that is made by the first
// call.
std::optional<std::filesystem::path> find_web_film(const MediaJob& job);

}  // namespace app
