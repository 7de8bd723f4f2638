// One running program for each data folder: it owns the database and the ports.
#pragma once

#include <filesystem>
#include <functional>

namespace app {

// False when another one runs already; that one then calls its `again`, on a thread of its own.
bool become_only_instance(const std::filesystem::path& data, std::function<void()> again);

}  // namespace app
