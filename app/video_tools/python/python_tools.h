// Small Python scripts that turn texts and pictures into vectors. They share an environment in the data
// folder, which people install when they need it. Errors are texts for users.
#pragma once

#include <filesystem>

#include "base/process/process.h"
#include "command/command.h"
#include "video_store/query.h"

namespace app {

VideoAnswer<std::filesystem::path> embed_tools_dir();
VideoAnswer<std::filesystem::path> tool_venv_python();
// Created at the end of an installation.
inline constexpr const char *text_tool_marker = "text_ready", *image_tool_marker = "ready";
// Whether the environment and the marker exist.
bool is_python_tool_ready(std::string_view marker);
VideoAnswer<void> mark_python_tool_ready(std::string_view marker);

// Writes the script next to the environment, replacing an older version.
VideoAnswer<std::filesystem::path> write_tool_script(std::string_view name, std::string_view text);

// Models are only downloaded during installation. Afterwards they never change, and no tool waits for a
// network.
enum class ModelSource : uint8_t { Kept, Network };

// Starts the script isolated from the user's own Python settings.
stage::ChildCommand python_tool_command(const std::filesystem::path& python,
                                        const std::filesystem::path& script,
                                        ModelSource source = ModelSource::Kept);

// Runs the script with this input until it ends. `failure` begins the error if the script fails; `no_start`
// has a placeholder for the reason.
struct ToolTexts {
    std::string_view no_start, failure;
};
VideoAnswer<std::string> run_python_tool(stage::ChildCommand command, std::string input,
                                         const ToolTexts& texts);

// ---- Installation

struct ToolEnvironment {
    std::filesystem::path python;
    std::optional<std::filesystem::path> uv;
};
// Two installations would write the same files, so the second one waits.
std::unique_lock<std::mutex> take_install_turn();
// Creates the environment if it is missing or incomplete.
VideoAnswer<ToolEnvironment> ensure_tool_venv();
// `label` tells people what the packages are for.
VideoAnswer<void> pip_install_tool_packages(const ToolEnvironment& environment,
                                            std::initializer_list<std::string_view> packages,
                                            std::string_view label);

}  // namespace app
