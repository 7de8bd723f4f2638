// What can be said of a module that somebody wrote, before it is kept.
#pragma once

#include <optional>

#include "composition/composition.h"

namespace app {

// Does what the module declares reach the code that draws it? After `validate_motion_channels`.
SceneAnswer<void> check_motion_channel_wiring(const stage::JsonValue& module);

// What the page found when it ran the code, for whoever wrote it. Templates have panes that a fault can be
// in.
struct ModuleProblems {
    bool has_endless_loop = false;  // drawing it would hang the editor
    std::string text;
};
std::optional<ModuleProblems> module_check_problems_text(const stage::JsonValue& reply, bool shows_panes);
std::string module_problem_line(const stage::JsonValue& problem, bool shows_panes);

// Adds a warning for each call that goes by the clock: a film isn't drawn at the speed at which it plays.
void lint_module_timing_calls(stage::JsonValue::Array& warnings, std::string_view code);

}  // namespace app
