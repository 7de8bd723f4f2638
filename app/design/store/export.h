// Saves files made by pages where the user wants them.
#pragma once

#include "design/store/error.h"
#include "platform/platform.h"

namespace app {

constexpr uint64_t max_export_bytes = uint64_t(1) << 30;
DesignError export_size_error();

struct ExportDialog {
    std::string title = "디자인 내보내기";
    std::filesystem::path folder = {};  // where it starts
};

// Asks the user for a place, and returns false if they cancel. Never replaces a file.
DesignResult<bool> save_export(Platform& platform, const std::string& window, const std::string& name,
                               std::string_view bytes, const ExportDialog& dialog = {});

}  // namespace app
