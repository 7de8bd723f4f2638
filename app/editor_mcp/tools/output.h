// Chooses the files for agents' exports.
#pragma once

#include <filesystem>

#include "editor_mcp/editor_tool.h"

namespace app {

// Returns an unused name in the data folder, made from the scene's title.
EditorToolAnswer<std::filesystem::path> default_export_path(const stage::JsonValue& composition,
                                                            std::string_view extension);

// Returns the file that `args` name, or the default one. Creates its folder, and refuses existing files
// unless "overwrite" is set.
struct OutputRule {
    std::string_view member = "path";
    std::string_view extension;
    std::vector<std::string_view> alternatives = {};
    bool has_cover = false;  // a picture is saved next to it
};
EditorToolAnswer<std::filesystem::path> checked_output_path(const stage::JsonValue& args,
                                                            const OutputRule& rule,
                                                            const stage::JsonValue& composition);

}  // namespace app
