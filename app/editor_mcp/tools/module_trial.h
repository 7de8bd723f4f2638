// Lets the page run a module once in a separate frame before it is stored.
#pragma once

#include <optional>

#include "command/command.h"

namespace app {

// Returns `problems`, `warnings` and `checked_frames`, or nothing if no page could run it.
std::optional<stage::JsonValue> prerun_module_check(App& app, const stage::JsonValue& module);

}  // namespace app
