// A motion module as a model writes it into its answer: read, put in order, tried, and only then taken.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "composition/composition.h"

namespace app {

// Lets the page run a module once; none when no page could. `prerun_module_check` does it.
using ModuleTrial = std::function<std::optional<stage::JsonValue>(const stage::JsonValue& module)>;

struct CheckedModule {
    stage::JsonValue module;                 // as the store takes it
    std::vector<std::string> warnings = {};  // for the user
};
// Waits for the trial. The error says what was wrong with the answer.
SceneAnswer<CheckedModule> check_ai_module_answer(const stage::JsonValue& answer, const ModuleTrial& trial);

// Without the Markdown fence that models like to put around code.
std::string_view strip_code_fence(std::string_view text);

}  // namespace app
