// A short description of a scene for agents: its screens, and the members of its clips that tell them apart.
#pragma once

#include "composition/editor_scene.h"

namespace app {

struct SceneFilter {
    std::string_view screen = {};  // only clips that play during this screen, and backgrounds
    std::string_view query = {};   // is searched in the clips' names, modules and ids
};
stage::JsonValue::Object scene_summary(const stage::JsonValue& composition, const EditorView& view,
                                       const SceneFilter& filter);

}  // namespace app
