// What a model's answer makes of clips and scenes. What the model wasn't told or can't say stays, and so does
// what the user has changed since it was asked.
#pragma once

#include "foundry/modules/new_modules.h"

namespace app {

// The clip of an answer in place of `old`, which is null for a new one.
SceneAnswer<stage::JsonValue::Object> merge_ai_clip(const stage::JsonValue& answer,
                                                    const stage::JsonValue& old,
                                                    const AnswerModules& modules);

// A scene as a model reads it: from some length on it is cut.
struct ToldScene {
    stage::JsonValue scene;
    std::string text;
    size_t clips = 0;  // so many are whole, from the first on

    bool shows(std::string_view member) const;
};
ToldScene tell_scene(stage::JsonValue scene);

// `now` is the scene that the answer changes: the one that was told, or what has become of it.
SceneAnswer<stage::JsonValue> merge_ai_scene(const ToldScene& told, const stage::JsonValue& answer,
                                             const AnswerModules& modules, const stage::JsonValue& now);

// A text that an answer gives the scene itself: empty where there is none, or a colour that isn't one.
std::string_view scene_text(const stage::JsonValue& answer, std::string_view name);

// Would the editor show it, with ends that don't count?
SceneAnswer<void> check_ai_scene(const stage::JsonValue& scene);

}  // namespace app
