// Files in JSON that hold the user's choices. Members that this version doesn't know are kept, and a damaged
// file loses no more than the damaged members.
#pragma once

#include <filesystem>

#include "base/json/value.h"

namespace app {

// Reads what can be read of a damaged text, if each member is on lines of its own. Returns null if that is
// nothing.
stage::JsonValue readable_json(std::string_view text, int depth = 8);
// A free name beside a damaged file, which keeps its content.
std::filesystem::path damaged_file_name(const std::filesystem::path& file);

// Returns an object, whatever the file contains.
stage::JsonValue::Object read_settings(const std::filesystem::path& file);
// Changes these members. If the file is damaged, a copy of it stays beside the new one.
stage::Result<void, std::string> change_settings(const std::filesystem::path& file,
                                                 stage::JsonValue::Object changes);

}  // namespace app
