// Allows only one running program per data folder, since it owns the database and the ports.
#pragma once

#include <filesystem>
#include <functional>

namespace app {

// Returns false if another program is running already, which then calls its `again` on a thread of its own.
// If that program is about to end, this waits for it.
bool become_only_instance(const std::filesystem::path& data, std::function<void()> again);
// Called shortly before this program ends, so that starting it again begins a new one.
void make_way(const std::filesystem::path& data);

}  // namespace app
