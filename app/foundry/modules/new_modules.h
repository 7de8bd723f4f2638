// Modules that a model writes beside something else: tried first, then stored under ids of their own.
#pragma once

#include <map>

#include "foundry/modules/module_answer.h"

namespace app {

// Models like short names, which others have already. `modules` are those that there are.
std::string free_module_id(std::string_view wanted, const stage::JsonValue::Array& modules);

struct NewModules {
    stage::JsonValue::Array modules = {};  // as the store takes them
    // The name in the answer, and the id that it stands for; none of a module that was refused.
    std::map<std::string, std::optional<std::string>, std::less<>> names = {};
    stage::JsonValue::Array skipped = {};  // `id`, `title` and `reason` of those
    stage::JsonValue::Array notes = {};    // what their trials left to say of the others

    bool refuses(std::string_view name) const;
    std::string_view id_of(std::string_view name) const;
    stage::JsonValue::Array ids() const;
};
// All of them or none.
SceneAnswer<void> store_new_modules(const NewModules& made, const std::string& source_job);

// Those of the page, then the user's own, which take the place of ones with their id.
SceneAnswer<stage::JsonValue::Array> all_modules(const stage::JsonValue::Array& builtin);
// A line for each, for models to choose from.
std::string module_catalogue(const stage::JsonValue::Array& modules, bool shows_triggers = false);

// The modules that an answer may name.
struct AnswerModules {
    stage::JsonValue::Array known = {};  // the new ones too
    NewModules made = {};
};
// Reads those that there are anew, since minutes have passed.
SceneAnswer<AnswerModules> try_answer_modules(const stage::JsonValue::Array& written,
                                              const ModuleTrial& trial,
                                              const stage::JsonValue::Array& builtin);

}  // namespace app
