// Work on modules that the timeline editor gives to models. This may take minutes.
#pragma once

#include "foundry/answer_schemas.h"
#include "foundry/asking.h"
#include "foundry/modules/code_fix.h"
#include "foundry/modules/module_answer.h"

namespace app {

// Asks for a new module by a sentence.
struct ModuleWish {
    std::string text, kind = "ui-component";
    std::optional<std::string> job = {};   // the analysed video that it should look like
    stage::JsonValue::Array builtin = {};  // the page's modules, whose IDs it must not use
};
std::string module_wish_prompt(const ModuleWish& wish);
// Returns the stored module. `check_notes` has remarks from its trial, if there are any.
SceneAnswer<stage::JsonValue> synthesize_foundry_module(App& app, const ModuleWish& wish,
                                                        const ModuleTrial& trial);

SceneAnswer<stage::JsonValue::Object> fix_module_code_with_ai(App& app, const CodeFix& fix,
                                                              const std::optional<std::string>& job);

}  // namespace app
