// Changes a clip or a whole scene as a sentence asks. This may take minutes.
#pragma once

#include "foundry/asking.h"
#include "foundry/scenes/scene_merge.h"

namespace app {

// Returns nothing for a project without a folder or a row of its own.
FoundryJob foundry_job(const std::optional<std::string>& id);

struct NodeWish {
    stage::JsonValue node, module, canvas;  // the clip, its module, and the picture around it
    std::string text;
    FoundryJob job = {};
    stage::JsonValue::Array builtin = {};  // the page's modules
};
// Returns the clip in `patched_node`. Only a new module is stored.
SceneAnswer<stage::JsonValue::Object> patch_foundry_node(App& app, const NodeWish& wish,
                                                         const ModuleTrial& trial);

struct SceneWish {
    stage::JsonValue scene;
    std::string text;
    FoundryJob job = {};
    stage::JsonValue::Array builtin = {};
};
// An agent's changes to a scene. Its new modules are stored already, but the scene isn't. `apply` also works
// on a scene that was edited in the meantime.
struct ScenePatch {
    ToldScene told;
    stage::JsonValue answer;
    AnswerModules modules;

    SceneAnswer<stage::JsonValue> apply(const stage::JsonValue& now) const;
    SceneAnswer<stage::JsonValue::Object> reply(stage::JsonValue composition) const;
};
SceneAnswer<ScenePatch> ask_for_scene_patch(App& app, const SceneWish& wish, const ModuleTrial& trial);

// Also stores the scene of a project, after a version of the earlier one.
SceneAnswer<stage::JsonValue::Object> patch_foundry_scene(App& app, const SceneWish& wish,
                                                          const ModuleTrial& trial);
SceneAnswer<void> replace_stored_scene(const std::string& job, const stage::JsonValue& scene);

}  // namespace app
