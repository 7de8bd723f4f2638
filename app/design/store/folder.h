// Handles files in the folder of designs. Symbolic links aren't followed, and files with several hard links
// aren't touched.
#pragma once

#include "design/store/error.h"

namespace app {

// Returns the folder of all designs, which may not exist yet. It contains a NAME.design.json for each design,
// and the folders "thumbnails", "trash" and "assets".
DesignResult<std::filesystem::path> design_root();

// A folder that is kept open, so that paths through it always lead to the same folder, even if another takes
// its place. A folder that doesn't exist counts as empty.
class DesignFolder {
  public:
    // Refuses anything that isn't a folder.
    static DesignResult<DesignFolder> open(const std::filesystem::path& path);
    // Creates the folder and its parents if they don't exist.
    static DesignResult<DesignFolder> make(const std::filesystem::path& path);

    explicit operator bool() const { return bool(handle_); }
    std::filesystem::path path() const { return "/proc/self/fd/" + std::to_string(handle_.number()); }
    // Valid while the folder is open.
    std::filesystem::path operator/(std::string_view name) const { return path() / name; }
    // In no particular order. Leaves out names that aren't UTF-8.
    DesignResult<std::vector<std::string>> names() const;

  private:
    OpenFile handle_;
};

struct FileFacts {
    uint64_t size = 0, modified_ms = 0;  // since 1970
};
// Returns nothing if there is no file.
DesignResult<std::optional<FileFacts>> check_design_file(const std::filesystem::path& path);
DesignResult<std::optional<std::string>> read_design_file(const std::filesystem::path& path);
// Like read_design_file, but also reads files with several hard links.
DesignResult<std::optional<std::string>> read_linked_design(const std::filesystem::path& path);
// Returns the hash as 64 lower-case digits.
DesignResult<std::optional<std::string>> hash_design_file(const std::filesystem::path& path);

// Writes the whole file or nothing, readable only by its owner. Without `replace` it fails if something is
// there.
FileResult<void> write_design_file_atomic(const std::filesystem::path& path, std::string_view bytes,
                                          bool replace);
FileResult<void> move_no_replace(const std::filesystem::path& from, const std::filesystem::path& to);
// Like move_no_replace, but can also change only the case of letters on disks that ignore it.
FileResult<void> rename_design_path(const std::filesystem::path& from, const std::filesystem::path& to);
// Ignores failures.
void remove_design_file(const std::filesystem::path& path);

}  // namespace app
