/*
 * Deletes the recorded files and continues after errors, emptying the list first so that the
 * destructor doesn't try them again.
 */
#include "stage_session/placed_files.h"

#include "files/tool_error.h"

namespace app {

std::string PlacedFiles::remove() {
    std::string errors;
    for (const std::filesystem::path& path : std::exchange(paths_, {})) {
        std::error_code error;
        std::filesystem::remove(path, error);
        if (error) errors += (errors.empty() ? "" : "; ") + io_error_text(error);
    }
    return errors;
}

}  // namespace app
