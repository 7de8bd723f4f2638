// Checks modules that somebody has written before they are saved.
#pragma once

#include <optional>

#include "composition/composition.h"

namespace app {

// Checks that the code of a module uses the values that it declares. Call `validate_motion_channels` first.
SceneAnswer<void> check_motion_channel_wiring(const stage::JsonValue& module);

// The problems that the page found when it ran the code, as a text for its author. For templates, it also
// names the pane that a problem is in.
struct ModuleProblems {
    bool has_endless_loop = false;  // drawing it would hang the editor
    std::string text;
};
std::optional<ModuleProblems> module_check_problems_text(const stage::JsonValue& reply, bool shows_panes);
std::string module_problem_line(const stage::JsonValue& problem, bool shows_panes);

// Adds a warning for each call that depends on real time, since films are rendered faster or slower than they
// play.
void lint_module_timing_calls(stage::JsonValue::Array& warnings, std::string_view code);

}  // namespace app
