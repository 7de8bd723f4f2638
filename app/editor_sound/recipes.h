// Which sound goes with which movement, learned from what the user kept and removed. Errors are texts for
// users.
#pragma once

#include "command/command.h"
#include "editor_sound/store.h"

namespace app {

struct Recipe {
    std::string trigger_id, sound_key;
    double gain = 0;
    double offset_ms = 0;           // of the sound against the movement
    int64_t kept = 0, removed = 0;  // how often; in what is learned, how often more
    bool pinned = false;            // always this sound
    bool operator==(const Recipe&) const = default;
};

// A copy goes to the user's account afterwards, unless that is switched off.
SoundAnswer<void> learn_recipes(App& app, const std::vector<Recipe>& recipes);
SoundAnswer<std::vector<Recipe>> list_recipes();
SoundAnswer<void> forget_recipe(const std::string& trigger_id, const std::string& sound_key);

}  // namespace app
