// One running program for each data folder: it owns the database and the ports.
#pragma once

#include <filesystem>
#include <functional>

namespace app {

// False when another one runs already; that one then calls its `again`, on a thread of its own. One that is
// about to end is waited for.
bool become_only_instance(const std::filesystem::path& data, std::function<void()> again);
// This program ends soon: who starts it now wants a new one.
void make_way(const std::filesystem::path& data);

}  // namespace app
