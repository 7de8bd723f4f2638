// Names for temporary files and folders. They include the process that made them, so that a later run can
// remove what a killed one left behind.
#pragma once

#include <filesystem>
#include <string>

namespace stage {

// Returns a new ".stage-<process>-<number>" each time. For files, append ".tmp".
std::string make_temp_name();
// Tells other processes that an open file or folder with such a name is in use.
void mark_in_use(int fd);

// Removes everything that no running process uses. The second function does so only once per run for each
// folder; call it before putting something there.
void remove_leftovers(const std::filesystem::path& folder);
void remove_leftovers_once(const std::filesystem::path& folder);

}  // namespace stage
