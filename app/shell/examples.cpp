#include "shell/examples.h"

namespace app {

namespace fs = std::filesystem;

fs::path examples_folder() {
    std::error_code error;
    return fs::read_symlink("/proc/self/exe", error).parent_path().parent_path() / "share/stage/examples";
}

void copy_examples(const fs::path& examples, const fs::path& projects) {
    std::error_code error;
    const bool is_new = !fs::exists(projects, error) || fs::is_empty(projects, error);
    if (!is_new || !fs::is_directory(examples, error)) return;
    // Copied to another folder and then renamed: if only half of them were copied, the rest would never
    // follow.
    const fs::path copy = projects.native() + ".new";
    fs::remove_all(copy, error);
    fs::copy(examples, copy, fs::copy_options::recursive, error);
    if (!error) fs::rename(copy, projects, error);
    if (error) fs::remove_all(copy, error);
}

}  // namespace app
