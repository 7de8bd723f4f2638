// Checks a module that a model wrote in its answer: reads it, corrects its form, and tries it out.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "composition/composition.h"

namespace app {

// Lets the page run a module once, as `prerun_module_check` does. Returns nothing if no page could run it.
using ModuleTrial = std::function<std::optional<stage::JsonValue>(const stage::JsonValue& module)>;

struct CheckedModule {
    stage::JsonValue module;                 // in the form for the store
    std::vector<std::string> warnings = {};  // for the user
};
// Waits for the trial. The error tells what is wrong with the answer.
SceneAnswer<CheckedModule> check_ai_module_answer(const stage::JsonValue& answer, const ModuleTrial& trial);

// Removes the Markdown fence that models often put around code.
std::string_view strip_code_fence(std::string_view text);

}  // namespace app
