// The user's own motion modules: what a clip of the timeline can draw beside the built-in ones.
#pragma once

#include "editor_projects/projects.h"

namespace app {

// The id under which a module is stored: small letters, digits, "-" and "_"; a "-" for each other character,
// but none at the ends. Empty when hardly anything is left: then it gets a new one.
std::string foundry_module_id(std::string_view text);

// The newest first.
ProjectAnswer<stage::JsonValue::Array> load_foundry_modules();
// Checks and stores a module, in place of one with its id, and answers it as it is listed.
ProjectAnswer<stage::JsonValue> save_foundry_module_and_reload(const stage::JsonValue& module);
ProjectAnswer<void> remove_foundry_module(const std::string& id);
// Once more a scene was made with it.
ProjectAnswer<void> count_module_reuse(const std::string& id);

}  // namespace app
