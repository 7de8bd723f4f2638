// The tools that turn texts and pictures into vectors are small Python scripts. They share one environment in
// the data folder, which people install when they want them. Errors are texts for users.
#pragma once

#include <filesystem>

#include "base/process/process.h"
#include "command/command.h"
#include "video_store/query.h"

namespace app {

VideoAnswer<std::filesystem::path> embed_tools_dir();
VideoAnswer<std::filesystem::path> tool_venv_python();
// What installs leave at their end.
inline constexpr const char *text_tool_marker = "text_ready", *image_tool_marker = "ready";
// The environment is there, and the marker.
bool is_python_tool_ready(std::string_view marker);
VideoAnswer<void> mark_python_tool_ready(std::string_view marker);

// Puts it beside the environment, in place of an older one.
VideoAnswer<std::filesystem::path> write_tool_script(std::string_view name, std::string_view text);

// Only an install may fetch a model: afterwards nobody changes it, and nothing waits for a network.
enum class ModelSource : uint8_t { Kept, Network };

// Starts the script by itself, without what the user's own Python settings would bring in.
stage::ChildCommand python_tool_command(const std::filesystem::path& python,
                                        const std::filesystem::path& script,
                                        ModelSource source = ModelSource::Kept);

// Runs it to its end with that input. `failure` begins the text that tells why the script failed; `no_start`
// has a place for the reason.
struct ToolTexts {
    std::string_view no_start, failure;
};
VideoAnswer<std::string> run_python_tool(stage::ChildCommand command, std::string input,
                                         const ToolTexts& texts);

// ---- Install

struct ToolEnvironment {
    std::filesystem::path python;
    std::optional<std::filesystem::path> uv;
};
// Two installs would write the same files. The second one waits.
std::unique_lock<std::mutex> take_install_turn();
// Made anew when none is there, or one that was never finished.
VideoAnswer<ToolEnvironment> ensure_tool_venv();
// `label` tells people what it is for.
VideoAnswer<void> pip_install_tool_packages(const ToolEnvironment& environment,
                                            std::initializer_list<std::string_view> packages,
                                            std::string_view label);

}  // namespace app
