// A clip that an agent adds, or patches member by member.
#pragma once

#include "composition/editor_scene.h"

namespace app {

// Names of values that belong to one element inside a clip ("el_d3__color"), out of the `params` and the
// `motion_channels` of `args`.
std::vector<std::string> element_keys(const stage::JsonValue& args);
// May these be edited? Only the page knows them, so it is asked before the edit.
SceneAnswer<void> check_element_edit(const stage::JsonValue& composition, const stage::JsonValue& args);

struct ClipEdit {
    const stage::JsonValue& args;
    const stage::JsonValue::Array& modules;
    const stage::JsonValue* elements =
        nullptr;       // what the page told of the elements' values, if it was asked
    uint64_t now = 0;  // in milliseconds: names a new clip
};
bool adds_clip(const stage::JsonValue& composition, const stage::JsonValue& args);
EditAnswer upsert_clip(EditorScene& scene, const ClipEdit& edit);

// A whole scene in place of the open one, of which it keeps the settings that it doesn't have.
EditAnswer replace_scene(EditorScene& scene, const stage::JsonValue& args,
                         const stage::JsonValue::Array& modules);

}  // namespace app
