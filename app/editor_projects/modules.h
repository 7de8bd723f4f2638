// The user's own motion modules, which clips can draw besides the built-in ones.
#pragma once

#include "editor_projects/projects.h"

namespace app {

// Turns a text into the id of a module: lower-case letters, digits, "-" and "_". Every other character
// becomes a "-", and those at the ends are dropped. Returns an empty text if too little is left, and the
// module then gets a new id.
std::string foundry_module_id(std::string_view text);

// Returns the newest first.
ProjectAnswer<stage::JsonValue::Array> load_foundry_modules();
// Checks and stores a module, replacing the one with the same id, and returns it as it appears in the list.
ProjectAnswer<stage::JsonValue> save_foundry_module_and_reload(const stage::JsonValue& module,
                                                               bool by_agent = false);
// Returns the code that an agent has replaced, or null.
ProjectAnswer<stage::JsonValue> former_module_code(const std::string& id);
ProjectAnswer<void> remove_foundry_module(const std::string& id);
// Counts another scene that uses the module.
ProjectAnswer<void> count_module_reuse(const std::string& id);

}  // namespace app
