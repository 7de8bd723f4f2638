// Screens: the named parts of a scene, one after another, as agents plan a film by them.
#pragma once

#include "composition/editor_scene.h"

namespace app {

// `args` has its fields; `now` in milliseconds names the screen and the boxes that keep its places.
EditAnswer add_screen(EditorScene& scene, const stage::JsonValue& args, uint64_t now);
EditAnswer update_screen(EditorScene& scene, const std::string& id, const stage::JsonValue& args);
// With all clips that belong to it.
EditAnswer delete_screen(EditorScene& scene, const std::string& id);

}  // namespace app
