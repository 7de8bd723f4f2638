/*
 * Changes environment variables while an OwnVariable lives, and lists the environment for child
 * processes as if these changes hadn't been made. Both rely on the earlier values in one list,
 * guarded by one mutex.
 */
#include "base/environment.h"

#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <mutex>
#include <optional>

namespace stage {
namespace {

struct Before {
    const char* name;
    std::optional<std::string> value;
};
std::mutex lock;  // the system guards nothing
std::vector<Before> changed;

}  // namespace

OwnVariable::OwnVariable(const char* name, const char* value) : name_(name) {
    std::lock_guard guard(lock);
    const char* before = std::getenv(name);
    changed.push_back({name, before ? std::optional<std::string>(before) : std::nullopt});
    ::setenv(name, value, 1);
}

OwnVariable::~OwnVariable() {
    std::lock_guard guard(lock);
    const auto at = std::ranges::find(changed, name_, &Before::name);
    at->value ? ::setenv(name_, at->value->c_str(), 1) : ::unsetenv(name_);
    changed.erase(at);
}

std::vector<std::string> environment_of_children() {
    std::lock_guard guard(lock);
    std::vector<std::string> variables;
    for (char** variable = environ; *variable; ++variable) variables.emplace_back(*variable);
    for (const Before& before : changed) {
        // The equals sign keeps LANG from matching LANGUAGE. If LANG was "de" and is now "C",
        // children get "de"; a variable that was unset before is left out.
        const std::string start = std::string(before.name) + "=";
        std::erase_if(variables, [&](const std::string& variable) { return variable.starts_with(start); });
        if (before.value) variables.push_back(start + *before.value);
    }
    return variables;
}

}  // namespace stage
