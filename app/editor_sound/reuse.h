// Finds a sound in the library that answers a request, because making a new one costs the user credits.
#pragma once

#include "editor_sound/store.h"

namespace app {

// A valid request for a sound, with its text trimmed.
struct CheckedAsk {
    std::string kind = {}, text = {}, title = {}, voice = {};
    std::optional<double> seconds = {}, speed = {};
    bool fresh = false;  // always make a new one
};

// Returns the sound with that key, or else one that was made earlier from nearly the same words.
SoundAnswer<std::optional<SoundEntry>> find_reusable_sound(Database& database, const std::string& key,
                                                           const CheckedAsk& ask);
// Tells whether a sound of that length suits the request. Music may be longer.
bool fits_length(std::string_view kind, double seconds, std::optional<double> wanted);
// Compares the pairs of neighbouring letters: 1 if they are the same, 0 if there is none in common.
double about_similarity(std::string_view a, std::string_view b);

}  // namespace app
