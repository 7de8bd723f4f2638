// The page runs a module once in a frame of its own, before anybody keeps it.
#pragma once

#include <optional>

#include "command/command.h"

namespace app {

// What it found: `problems`, `warnings`, `checked_frames`. None when no page could run it.
std::optional<stage::JsonValue> prerun_module_check(App& app, const stage::JsonValue& module);

}  // namespace app
