// Adds a clip for an agent, or changes some members of an existing one.
#pragma once

#include "composition/editor_scene.h"

namespace app {

// Returns the names of all values in `args` that belong to single elements within a clip, such as
// "el_d3__color". They may be in its `params` or `motion_channels`.
std::vector<std::string> element_keys(const stage::JsonValue& args);
// Checks whether these values may be edited. Only the page knows the elements, so this comes before it is
// asked.
SceneAnswer<void> check_element_edit(const stage::JsonValue& composition, const stage::JsonValue& args);

struct ClipEdit {
    const stage::JsonValue& args;
    const stage::JsonValue::Array& modules;
    const stage::JsonValue* elements =
        nullptr;       // what the page answered about the elements' values, if it was asked
    uint64_t now = 0;  // in milliseconds, used to name a new clip
};
bool adds_clip(const stage::JsonValue& composition, const stage::JsonValue& args);
EditAnswer upsert_clip(EditorScene& scene, const ClipEdit& edit);

// Agents get a scene with the member "revision", which changes with everything in it.
stage::JsonValue with_revision(stage::JsonValue composition);
// Replaces the whole scene. Settings that the new one lacks are kept from the old one. One whose "revision"
// is no longer that of the scene is refused, since it would undo what others have done meanwhile.
EditAnswer replace_scene(EditorScene& scene, const stage::JsonValue& args,
                         const stage::JsonValue::Array& modules);

}  // namespace app
