// Screens are the named parts of a scene, one after another. Agents use them to plan a film.
#pragma once

#include "composition/editor_scene.h"

namespace app {

// `args` has the screen's fields. `now`, in milliseconds, is used to name the screen and its placeholder
// boxes.
EditAnswer add_screen(EditorScene& scene, const stage::JsonValue& args, uint64_t now);
EditAnswer update_screen(EditorScene& scene, const std::string& id, const stage::JsonValue& args);
// Also deletes all clips that belong to the screen.
EditAnswer delete_screen(EditorScene& scene, const std::string& id);

}  // namespace app
