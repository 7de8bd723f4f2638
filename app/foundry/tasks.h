// What the timeline editor has models do with modules. Whoever asks waits, perhaps for minutes.
#pragma once

#include "foundry/answer_schemas.h"
#include "foundry/asking.h"
#include "foundry/modules/code_fix.h"
#include "foundry/modules/module_answer.h"

namespace app {

// A new module after a sentence.
struct ModuleWish {
    std::string text, kind = "ui-component";
    std::optional<std::string> job = {};   // the analysed video that it is to look like
    stage::JsonValue::Array builtin = {};  // the page's modules, whose ids it must not get
};
std::string module_wish_prompt(const ModuleWish& wish);
// Answers the stored module, with `check_notes` where its trial left some.
SceneAnswer<stage::JsonValue> synthesize_foundry_module(App& app, const ModuleWish& wish,
                                                        const ModuleTrial& trial);

SceneAnswer<stage::JsonValue::Object> fix_module_code_with_ai(App& app, const CodeFix& fix,
                                                              const std::optional<std::string>& job);

}  // namespace app
