// Which sound of the library answers a request for a new one: making costs the user credits.
#pragma once

#include "editor_sound/store.h"

namespace app {

// A request for a sound, its text trimmed and found good.
struct CheckedAsk {
    std::string kind = {}, text = {}, title = {}, voice = {};
    std::optional<double> seconds = {}, speed = {};
    bool fresh = false;  // never reuse
};

// The sound of that key, else an earlier made one that was asked for in nearly the same words.
SoundAnswer<std::optional<SoundEntry>> find_reusable_sound(Database& database, const std::string& key,
                                                           const CheckedAsk& ask);
// Whether a sound of that length serves a request: music may be longer.
bool fits_length(std::string_view kind, double seconds, std::optional<double> wanted);
// 1 for texts with the same pairs of neighbouring letters, 0 for texts without a common one.
double about_similarity(std::string_view a, std::string_view b);

}  // namespace app
