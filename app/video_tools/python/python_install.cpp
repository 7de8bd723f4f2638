// Creates the environment for the Python tools and installs packages in it.
#include "base/files.h"
#include "system/embedded.h"
#include "system/run_tool.h"
#include "system/tools.h"
#include "video_store/known_texts.h"
#include "video_tools/python/python_tools.h"

EMBEDDED_FILE(python_versions, "video_tools/python/python_versions.txt")

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

constexpr const char* small_torch = "https://download.pytorch.org/whl/cpu";

// After an interrupted run, the interpreter exists but can't install anything.
bool can_install(const ToolEnvironment& environment) {
    const fs::path settings = environment.python.parent_path().parent_path() / "pyvenv.cfg";
    std::error_code error;
    // Without these files it is the system's own Python, into which nothing may be installed.
    if (!fs::exists(environment.python, error) || !fs::exists(settings, error)) return false;
    ChildCommand command =
        new_library_command(environment.uv ? environment.uv->native() : environment.python.native());
    if (environment.uv) {
        command.add({"pip", "list", "--python", environment.python.native()});
    } else {
        command.add({"-m", "pip", "--version"});
    }
    return run_tool_capture(std::move(command), "").has_value();
}

VideoAnswer<void> create_tool_venv(const ToolEnvironment& environment, const fs::path& folder) {
    const auto python = find_tool_in_search_path({"python3"});
    if (!environment.uv && !python) return fail(std::string(no_python));
    std::error_code ignored;
    fs::remove_all(folder, ignored);
    // Tools that were installed into the old environment are gone too.
    for (const char* marker : {text_tool_marker, image_tool_marker})
        fs::remove(folder.parent_path() / marker, ignored);
    ChildCommand command = new_library_command(environment.uv ? environment.uv->native() : python->native());
    if (environment.uv) {
        command.add({"venv", "--python", "3.12", folder.native()});
    } else {
        command.add({"-m", "venv", folder.native()});
    }
    if (const auto made = run_tool_capture(std::move(command), "파이썬 환경 만들기"); !made) {
        fs::remove_all(folder, ignored);  // otherwise it would be taken for a finished one
        return fail(made.error());
    }
    return {};
}

bool has_nvidia_card() {
    std::error_code error;
    return fs::exists("/proc/driver/nvidia/version", error);
}

// Uses variables that both installers understand, so that their arguments are the same everywhere.
VideoAnswer<void> fix_versions(ChildCommand& command) {
    const fs::path versions = TRY(write_tool_script("versions.txt", embedded::python_versions()));
    for (const char* name : {"PIP_CONSTRAINT", "UV_CONSTRAINT"})
        command.environment.push_back({name, versions.native()});
    if (has_nvidia_card()) return {};
    // The usual package includes gigabytes of libraries for graphics cards.
    command.environment.push_back({"PIP_EXTRA_INDEX_URL", small_torch});
    command.environment.push_back({"UV_TORCH_BACKEND", "cpu"});
    return {};
}

}  // namespace

std::unique_lock<std::mutex> take_install_turn() {
    static std::mutex& turn = *new std::mutex;
    return std::unique_lock(turn);
}

VideoAnswer<ToolEnvironment> ensure_tool_venv() {
    const fs::path folder = TRY(embed_tools_dir());
    TRY(make_private_folder(folder));
    ToolEnvironment environment{TRY(tool_venv_python()), find_tool_in_search_path({"uv"})};
    if (!can_install(environment)) TRY(create_tool_venv(environment, folder / ".venv"));
    return environment;
}

VideoAnswer<void> pip_install_tool_packages(const ToolEnvironment& environment,
                                            std::initializer_list<std::string_view> packages,
                                            std::string_view label) {
    const std::string python = environment.python.native();
    ChildCommand command = new_library_command(environment.uv ? environment.uv->native() : python);
    if (environment.uv) {
        command.add({"pip", "install", "--python", python});
    } else {
        command.add({"-m", "pip", "install"});
    }
    command.add(packages);
    TRY(fix_versions(command));
    TRY(run_tool_capture(std::move(command), label));
    return {};
}

}  // namespace app
