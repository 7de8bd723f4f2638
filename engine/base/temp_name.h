// Names for files and folders that are needed only for a moment. They tell which process made them, so that a
// later run can remove what a killed one left behind.
#pragma once

#include <filesystem>
#include <string>

namespace stage {

// ".stage-<process>-<number>", a new one each time. Files have ".tmp" behind it.
std::string make_temp_name();
// Shows other processes that an open file or folder of such a name is in use.
void mark_in_use(int fd);

// Removes what no running process uses. The second does it only once in a run for each folder, for whoever is
// about to put something there.
void remove_leftovers(const std::filesystem::path& folder);
void remove_leftovers_once(const std::filesystem::path& folder);

}  // namespace stage
