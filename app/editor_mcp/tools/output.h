// Where agents' exports go.
#pragma once

#include <filesystem>

#include "editor_mcp/editor_tool.h"

namespace app {

// A free name after the scene's title, in the data folder.
EditorToolAnswer<std::filesystem::path> default_export_path(const stage::JsonValue& composition,
                                                            std::string_view extension);

// The file that an agent names in `args`, or the default one. Its folder is there afterwards, and it may be
// written: what lies there only goes with "overwrite".
struct OutputRule {
    std::string_view member = "path";
    std::string_view extension;
    std::vector<std::string_view> alternatives = {};
    bool has_cover = false;  // a picture beside it
};
EditorToolAnswer<std::filesystem::path> checked_output_path(const stage::JsonValue& args,
                                                            const OutputRule& rule,
                                                            const stage::JsonValue& composition);

}  // namespace app
