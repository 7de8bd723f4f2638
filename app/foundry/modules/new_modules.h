// Modules that a model writes in addition to its answer. They are tried out and then stored with IDs of their
// own.
#pragma once

#include <map>

#include "foundry/modules/module_answer.h"

namespace app {

// Models often choose short names that are taken already. `modules` are the existing ones.
std::string free_module_id(std::string_view wanted, const stage::JsonValue::Array& modules);

struct NewModules {
    stage::JsonValue::Array modules = {};  // in the form for the store
    // Maps the names in the answer to the new IDs. Refused modules have none.
    std::map<std::string, std::optional<std::string>, std::less<>> names = {};
    stage::JsonValue::Array skipped = {};  // `id`, `title` and `reason` of refused modules
    stage::JsonValue::Array notes = {};    // remarks from trials of the other modules

    bool refuses(std::string_view name) const;
    std::string_view id_of(std::string_view name) const;
    stage::JsonValue::Array ids() const;
};
// Stores either all of them or none.
SceneAnswer<void> store_new_modules(const NewModules& made, const std::string& source_job);

// Returns the page's modules, followed by the user's own, which replace those with the same ID.
SceneAnswer<stage::JsonValue::Array> all_modules(const stage::JsonValue::Array& builtin);
// Returns one line for each module, from which models choose.
std::string module_catalogue(const stage::JsonValue::Array& modules, bool shows_triggers = false);

// All modules that an answer may name.
struct AnswerModules {
    stage::JsonValue::Array known = {};  // including the new ones
    NewModules made = {};
};
// Reads the existing modules again, since minutes have passed.
SceneAnswer<AnswerModules> try_answer_modules(const stage::JsonValue::Array& written,
                                              const ModuleTrial& trial,
                                              const stage::JsonValue::Array& builtin);

}  // namespace app
