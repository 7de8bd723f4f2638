// Files in the folder of designs. No link is followed there, and a file with a second name isn't touched.
#pragma once

#include "design/store/error.h"

namespace app {

// The folder of all designs, which may not exist yet. It holds NAME.design.json of each, and the folders
// "thumbnails", "trash" and "assets".
DesignResult<std::filesystem::path> design_root();

// Held open: paths through it lead into the same folder, whatever is put in its place meanwhile.
// One that isn't there is empty.
class DesignFolder {
  public:
    // `check_design_dir`: anything but a folder is refused.
    static DesignResult<DesignFolder> open(const std::filesystem::path& path);
    // `ensure_design_dir`: with all that lead to it.
    static DesignResult<DesignFolder> make(const std::filesystem::path& path);

    explicit operator bool() const { return bool(handle_); }
    std::filesystem::path path() const { return "/proc/self/fd/" + std::to_string(handle_.number()); }
    // Valid as long as the folder is held.
    std::filesystem::path operator/(std::string_view name) const { return path() / name; }
    // In no order; names that aren't UTF-8 are nobody's.
    DesignResult<std::vector<std::string>> names() const;

  private:
    OpenFile handle_;
};

struct FileFacts {
    uint64_t size = 0, modified_ms = 0;  // since 1970
};
// None where there is nothing.
DesignResult<std::optional<FileFacts>> check_design_file(const std::filesystem::path& path);
DesignResult<std::optional<std::string>> read_design_file(const std::filesystem::path& path);
// The same, though the file may have further names.
DesignResult<std::optional<std::string>> read_linked_design(const std::filesystem::path& path);
// As 64 lower-case digits.
DesignResult<std::optional<std::string>> hash_design_file(const std::filesystem::path& path);

// Whole or not at all, and readable by its owner only. Without `replace` it fails when there is anything.
FileResult<void> write_design_file_atomic(const std::filesystem::path& path, std::string_view bytes,
                                          bool replace);
FileResult<void> move_no_replace(const std::filesystem::path& from, const std::filesystem::path& to);
// The same, though only the case of letters differs on a disk that doesn't tell it apart.
FileResult<void> rename_design_path(const std::filesystem::path& from, const std::filesystem::path& to);
// Where a failure costs nothing.
void remove_design_file(const std::filesystem::path& path);

}  // namespace app
