// Pictures that people put into conversations.
#pragma once

#include <filesystem>
#include <span>
#include <string>

#include "base/result.h"

namespace app {

// Keeps the picture of a data address as a new file, and gives its path.
stage::Result<std::string, std::string> keep_attachment(std::string_view data_url);
// All lie in the attachments folder itself.
bool are_attachments(std::span<const std::string> images, const std::filesystem::path& workspace);

}  // namespace app
