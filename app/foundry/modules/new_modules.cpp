/*
 * Takes the modules that a model wrote along with its answer from trial to storage, and describes
 * existing modules to models. `try_answer_modules` reads the existing modules, tries out the new
 * ones and gives them free IDs, without storing anything. Callers then translate the names in the
 * answer with `refuses` and `id_of`, and call `store_new_modules` once the rest of the answer has
 * proved usable.
 */
#include "foundry/modules/new_modules.h"

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "composition/editor_scene.h"
#include "editor_projects/modules.h"

namespace app {

using namespace stage;
using Object = JsonValue::Object;
using Array = JsonValue::Array;

// Numbers start at 2 and are added to the first ID, not to the previous attempt. If `glow` and
// `glow-2` are taken, the result is `glow-3`.
std::string free_module_id(std::string_view wanted, const Array& modules) {
    std::string id = foundry_module_id(wanted);
    if (id.empty()) id = "custom-mod";
    std::string free = id;
    for (int number = 2; find_by_id(modules, free); ++number) free = fill("{}-{}", id, number);
    return free;
}

// ---- Modules in an answer

bool NewModules::refuses(std::string_view name) const {
    // A name that isn't in the map isn't refused: it may belong to an existing module.
    const auto found = names.find(name);
    return found != names.end() && !found->second;
}

// Names without a new ID come back unchanged, which lets answers name existing modules. The view
// points into `names` or into the caller's text, so it must not outlive either.
std::string_view NewModules::id_of(std::string_view name) const {
    const auto found = names.find(name);
    return found != names.end() && found->second ? std::string_view(*found->second) : name;
}

Array NewModules::ids() const {
    Array ids;
    for (const JsonValue& module : modules) ids.push_back(json_at(module, {"id"}));
    return ids;
}

namespace {

NewModules check_new_modules(const Array& written, const ModuleTrial& trial, const Array& modules) {
    NewModules made;
    // Grows with each accepted module, so two new modules with the same name get different IDs.
    Array taken = modules;
    for (const JsonValue& module : written) {
        const std::string name(text_at(module, {"id"}));
        auto checked = check_ai_module_answer(module, trial);
        if (!checked) {
            // If a name occurs twice, `try_emplace` keeps the first entry. A later module with
            // that name, refused or accepted, doesn't change what the name refers to.
            made.names.try_emplace(name);
            made.skipped.push_back(
                Object{{"id", name}, {"title", text_at(module, {"title"})}, {"reason", checked.error()}});
            continue;
        }
        const std::string id = free_module_id(name, taken);
        (*checked->module.get<Object>())["id"] = id;
        made.names.try_emplace(name, id);
        made.notes.insert(made.notes.end(), checked->warnings.begin(), checked->warnings.end());
        taken.push_back(checked->module);
        made.modules.push_back(std::move(checked->module));
    }
    return made;
}

}  // namespace

SceneAnswer<void> store_new_modules(const NewModules& made, const std::string& source_job) {
    std::vector<std::string> stored;
    // Each module is a copy, so the job's ID goes into the stored module and not into `made`.
    for (JsonValue module : made.modules) {
        (*module.get<Object>())["source_job_id"] = source_job;
        if (const auto saved = save_foundry_module_and_reload(module); !saved) {
            // Takes back the modules that this call has stored so far. The caller gets the error
            // of the failed save.
            for (const std::string& id : stored) (void)remove_foundry_module(id);
            return fail(saved.error());
        }
        stored.emplace_back(text_at(module, {"id"}));
    }
    return {};
}

// ---- Existing modules

SceneAnswer<Array> all_modules(const Array& builtin) {
    const Array own = TRY(load_foundry_modules());
    Array modules;
    for (const JsonValue& module : builtin) {
        // A built-in module is left out if the user has one with the same ID, so IDs don't clash
        // between the two lists.
        if (!find_by_id(own, text_at(module, {"id"}))) modules.push_back(module);
    }
    modules.insert(modules.end(), own.begin(), own.end());
    return modules;
}

std::string module_catalogue(const Array& modules, bool shows_triggers) {
    constexpr size_t longest_trigger = 140;
    std::string lines;
    for (const JsonValue& module : modules) {
        std::string params;
        for (const JsonValue& field : list_at(module, {"params_schema"})) {
            // Parameters are listed as key and type, for example `params=[size:number,
            // color:text]`.
            if (!params.empty()) params += ", ";
            params += fill("{}:{}", text_at(field, {"key"}), text_at(field, {"field_type"}));
        }
        lines += fill("- id=\"{}\" | kind={} | title=\"{}\"", text_at(module, {"id"}),
                      text_at(module, {"kind"}), text_at(module, {"title"}));
        if (shows_triggers) {
            lines += fill(" | trigger=\"{}\"",
                          truncate_chars(text_at(module, {"visual_trigger"}), longest_trigger));
        }
        lines += fill(" | params=[{}]\n", params);
    }
    return lines;
}

SceneAnswer<AnswerModules> try_answer_modules(const Array& written, const ModuleTrial& trial,
                                              const Array& builtin) {
    // The existing modules must be known before the trials, since new IDs have to avoid theirs.
    // The new ones are appended afterwards, so that clips can be matched against one list.
    AnswerModules modules = {.known = TRY(all_modules(builtin))};
    modules.made = check_new_modules(written, trial, modules.known);
    modules.known.insert(modules.known.end(), modules.made.modules.begin(), modules.made.modules.end());
    return modules;
}

}  // namespace app
