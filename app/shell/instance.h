// Allows only one running program per data folder, since it owns the database and the ports.
#pragma once

#include <filesystem>
#include <functional>
#include <string>

namespace app {

// What the desktop gave this program so that its window may come to the front. GTK removes it from the
// environment before the program begins, so this reads what the process was started with.
std::string permission_to_focus();

// Returns false if another program is running already, which then calls its `again` with this permission on a
// thread of its own. If that program is about to end, this waits for it.
using StartedAgain = std::function<void(const std::string& permission)>;
bool become_only_instance(const std::filesystem::path& data, const std::string& permission,
                          StartedAgain again);
// Called shortly before this program ends, so that starting it again begins a new one.
void make_way();

}  // namespace app
