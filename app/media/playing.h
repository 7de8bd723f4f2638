// What a web view plays of a film in step with its exact pictures: the film's own file, or a stand-in that is
// made once. Stand-ins are large, so they have a bound; films beyond it play by single pictures.
#pragma once

#include "media/cache.h"

namespace app {

// Whether the web view decodes the film, jumps in it to the right picture, and shows it as exports do.
bool plays_by_itself(const MediaProbe& probe);
// The film's stand-in, where there is one. Whoever asks keeps it for another day.
std::optional<std::filesystem::path> find_stand_in(const MediaJob& job);
// Makes it, with all processors. False when there is none afterwards.
bool make_stand_in(const MediaJob& job);

// A file for any browser, with the film's sound: the film itself, else one that is made when it is first
// wanted.
std::optional<std::filesystem::path> find_web_film(const MediaJob& job);

}  // namespace app
