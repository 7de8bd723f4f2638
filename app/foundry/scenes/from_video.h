// Builds a scene from modules that imitates an analysed video.
#pragma once

#include "foundry/asking.h"
#include "foundry/scenes/scene_merge.h"

namespace app {

// Returns the video's length at 60 frames per second, limited to 4 to 30 seconds.
int64_t scene_frames(const stage::JsonValue& job);
// Returns the most useful of the things known about the video, shortened. `learned` is the result of its
// analysis.
std::string analysis_text(const stage::JsonValue& learned);

// Stores the result as the video's scene, after a version of the earlier one, and reports progress to pages.
SceneAnswer<stage::JsonValue::Object> generate_foundry_composition(App& app, const std::string& job,
                                                                   const stage::JsonValue::Array& builtin,
                                                                   const ModuleTrial& trial);

}  // namespace app
