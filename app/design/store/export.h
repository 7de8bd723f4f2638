// Files that the design page made, saved where the person wants them.
#pragma once

#include "design/store/error.h"
#include "platform/platform.h"

namespace app {

constexpr uint64_t max_export_bytes = uint64_t(1) << 30;
DesignError export_size_error();

// Asks for the place; false when the person cancels. Never replaces a file.
DesignResult<bool> save_export(Platform& platform, const std::string& window, const std::string& name,
                               std::string_view bytes);

}  // namespace app
