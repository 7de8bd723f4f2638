// Whole files. Errors are the system's own texts: the caller knows the path and forms the message.
#pragma once

#include <string>
#include <string_view>

#include "base/result.h"

namespace stage {

Result<std::string, std::string> read_file(const std::string& path);

// The file holds either its old or its new content, whatever happens meanwhile, and the new content is on the
// disk when this returns. Links are followed, and an existing file keeps its permissions.
Result<void, std::string> write_file(const std::string& path, std::string_view content);

}  // namespace stage
