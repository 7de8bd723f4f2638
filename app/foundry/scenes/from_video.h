// A scene that rebuilds an analysed video out of modules.
#pragma once

#include "foundry/asking.h"
#include "foundry/scenes/scene_merge.h"

namespace app {

// The video's length at 60 frames a second, of which a scene has 4 to 30 seconds.
int64_t scene_frames(const stage::JsonValue& job);
// What is known of the video, shortened, the best first. `learned` is what its analysis found.
std::string analysis_text(const stage::JsonValue& learned);

// Stores it as the scene of that video, after a version of what was there, and tells pages how far it is.
SceneAnswer<stage::JsonValue::Object> generate_foundry_composition(App& app, const std::string& job,
                                                                   const stage::JsonValue::Array& builtin,
                                                                   const ModuleTrial& trial);

}  // namespace app
