/*
 * Defines where the shared Python environment is and runs scripts with it. Scripts and markers lie
 * beside the ".venv" folder, not inside it. `python_tool_command` prepares a process, and
 * `run_python_tool` feeds it, waits for its end and turns failures into texts.
 */
#include "video_tools/python/python_tools.h"

#include "base/files.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "system/run_tool.h"
#include "system/tools.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

VideoAnswer<fs::path> embed_tools_dir() {
    return TRY(app_data_dir()) / "tools" / "embed";
}

VideoAnswer<fs::path> tool_venv_python() {
    return TRY(embed_tools_dir()) / ".venv" / "bin" / "python";
}

// A marker can outlive the environment, so both files are checked. No Python is started.
bool is_python_tool_ready(std::string_view marker) {
    const auto folder = embed_tools_dir();
    const auto python = tool_venv_python();
    std::error_code error;
    return folder && python && fs::exists(*folder / marker, error) && fs::exists(*python, error);
}

VideoAnswer<void> mark_python_tool_ready(std::string_view marker) {
    return write_file(TRY(embed_tools_dir()) / marker, "");
}

VideoAnswer<fs::path> write_tool_script(std::string_view name, std::string_view text) {
    fs::path script = TRY(embed_tools_dir()) / name;
    TRY(write_file(script, text));
    return script;
}

ChildCommand python_tool_command(const fs::path& python, const fs::path& script, ModelSource source) {
    ChildCommand command = new_library_command(python.native());
    command.add({"-I", script.native()});
    // Makes the model library use the files that it has already downloaded.
    if (source == ModelSource::Kept) command.environment.push_back({"HF_HUB_OFFLINE", "1"});
    return command;
}

VideoAnswer<std::string> run_python_tool(ChildCommand command, std::string input, const ToolTexts& texts) {
    constexpr int told_lines = 6;
    command.input_text = std::move(input);
    command.output = true;
    auto run = run_child(std::move(command));
    if (!run) return fail(fill(texts.no_start, run.error().message()));
    if (const auto error = start_failure(run->exit)) return fail(fill(texts.no_start, *error));
    // Python ends a traceback with the error itself, so the last lines tell the most.
    if (!run->exit.succeeded())
        return fail(fill("{}\n{}", texts.failure, last_lines(to_utf8(run->exit.error_text), told_lines)));
    // Checked after the exit code, so a script that fails before reading its input is reported
    // with its own error.
    if (run->exit.input_error) return fail(run->exit.input_error.message());
    return std::move(run->output);
}

}  // namespace app
