// Learns which sound suits which movement from what the user kept and removed. Errors are texts for users.
#pragma once

#include "command/command.h"
#include "editor_sound/store.h"

namespace app {

struct Recipe {
    std::string trigger_id, sound_key;
    double gain = 0;
    double offset_ms = 0;           // the sound's delay after the movement
    int64_t kept = 0, removed = 0;  // how many times; when learning, how many times more
    bool pinned = false;            // always use this sound
    bool operator==(const Recipe&) const = default;
};

// Then sends a copy to the user's account, unless that is switched off.
SoundAnswer<void> learn_recipes(App& app, const std::vector<Recipe>& recipes);
SoundAnswer<std::vector<Recipe>> list_recipes();
SoundAnswer<void> forget_recipe(const std::string& trigger_id, const std::string& sound_key);

}  // namespace app
