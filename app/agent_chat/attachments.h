// Pictures that people put into conversations.
#pragma once

#include <filesystem>
#include <span>
#include <string>

#include "base/result.h"

namespace app {

// Saves the picture from a data address as a new file, and returns its path.
stage::Result<std::string, std::string> keep_attachment(std::string_view data_url);
// Tells whether all of them are directly in the attachments folder.
bool are_attachments(std::span<const std::string> images, const std::filesystem::path& workspace);

}  // namespace app
