// A scene as agents read it before they edit: screens, and clips by what tells them apart.
#pragma once

#include "composition/editor_scene.h"

namespace app {

struct SceneFilter {
    std::string_view screen = {};  // clips that play during it; backgrounds always do
    std::string_view query = {};   // in their names, modules and ids
};
stage::JsonValue::Object scene_summary(const stage::JsonValue& composition, const EditorView& view,
                                       const SceneFilter& filter);

}  // namespace app
