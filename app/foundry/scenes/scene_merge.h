// Merges a model's answer into clips and scenes. Things that the model wasn't told or can't express are kept,
// and so are the user's changes since the question.
#pragma once

#include "foundry/modules/new_modules.h"

namespace app {

// Replaces `old` with the clip in the answer. `old` is null for a new clip.
SceneAnswer<stage::JsonValue::Object> merge_ai_clip(const stage::JsonValue& answer,
                                                    const stage::JsonValue& old,
                                                    const AnswerModules& modules);

// The text of a scene for a model. Long scenes are cut.
struct ToldScene {
    stage::JsonValue scene;
    std::string text;
    size_t clips = 0;  // how many clips are complete

    bool shows(std::string_view member) const;
};
ToldScene tell_scene(stage::JsonValue scene);

// `now` is the scene to be changed: the one that the model saw, or what it has become since.
SceneAnswer<stage::JsonValue> merge_ai_scene(const ToldScene& told, const stage::JsonValue& answer,
                                             const AnswerModules& modules, const stage::JsonValue& now);

// Returns one of the scene's own texts from an answer. It is empty if missing, or if it should be a colour
// but isn't.
std::string_view scene_text(const stage::JsonValue& answer, std::string_view name);

// Checks that the editor can show the scene, with ends that exclude the last frame.
SceneAnswer<void> check_ai_scene(const stage::JsonValue& scene);

}  // namespace app
