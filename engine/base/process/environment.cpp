#include "base/process/environment.h"

#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <deque>
#include <mutex>
#include <optional>
#include <string_view>

namespace stage {
namespace {

struct Before {
    const char* name;
    std::optional<std::string> value;
};
std::mutex lock;  // the system doesn't guard the environment itself
std::vector<Before> changed;

// `setenv` may free the list while another thread reads it, which has crashed the program at its start. So a
// new list replaces the old one, which is never freed. There are few of them, and they are small.
void put(const std::string& name, const std::optional<std::string>& value) {
    static auto& lists = *new std::deque<std::vector<char*>>;
    static auto& texts = *new std::deque<std::string>;
    std::vector<char*>& list = lists.emplace_back();
    for (char** variable = environ; *variable; ++variable) {
        if (!std::string_view(*variable).starts_with(name + "=")) list.push_back(*variable);
    }
    if (value) list.push_back(texts.emplace_back(name + "=" + *value).data());
    list.push_back(nullptr);
    environ = list.data();
}

}  // namespace

OwnVariable::OwnVariable(const char* name, const char* value) : name_(name) {
    std::lock_guard guard(lock);
    const char* before = std::getenv(name);
    changed.push_back({name, before ? std::optional<std::string>(before) : std::nullopt});
    put(name, value);
}

OwnVariable::~OwnVariable() {
    std::lock_guard guard(lock);
    const auto at = std::ranges::find(changed, name_, &Before::name);
    put(name_, at->value);
    changed.erase(at);
}

std::vector<std::string> environment_of_children() {
    std::lock_guard guard(lock);
    std::vector<std::string> variables;
    for (char** variable = environ; *variable; ++variable) variables.emplace_back(*variable);
    for (const Before& before : changed) {
        const std::string start = std::string(before.name) + "=";
        std::erase_if(variables, [&](const std::string& variable) { return variable.starts_with(start); });
        if (before.value) variables.push_back(start + *before.value);
    }
    return variables;
}

}  // namespace stage
