// Open files and folders, and new files that get their name only when they are complete.
#pragma once

#include <sys/stat.h>

#include <filesystem>
#include <functional>
#include <string_view>
#include <utility>

#include "base/result.h"

namespace app {

template <class T>
using FileResult = stage::Result<T, std::error_code>;

std::error_code last_file_error();
// Whether there is anything at all; of a link, the link itself.
bool is_there(const std::filesystem::path& path);

// A file or folder, closed when let go of.
class OpenFile {
  public:
    OpenFile() = default;
    explicit OpenFile(int number) : number_(number) {}
    OpenFile(OpenFile&& other) noexcept : number_(std::exchange(other.number_, -1)) {}
    OpenFile& operator=(OpenFile&& other) noexcept {
        std::swap(number_, other.number_);
        return *this;
    }
    ~OpenFile();

    int number() const { return number_; }
    explicit operator bool() const { return number_ >= 0; }

  private:
    int number_ = -1;
};

FileResult<struct stat> file_info(const OpenFile& file);
// Calls `use` with piece after piece, from the beginning on.
FileResult<void> read_pieces(const OpenFile& file, const std::function<void(std::string_view)>& use);

// Begins the names of all unfinished files, so that no list shows them.
inline constexpr std::string_view temporary_prefix = ".tmp";

// A new file under a name of its own in a folder, removed when let go of unless it was moved to its place.
class TemporaryFile {
  public:
    // Its name is the prefix, six random characters and the suffix.
    static FileResult<TemporaryFile> create(const std::filesystem::path& folder,
                                            std::string_view prefix = temporary_prefix,
                                            std::string_view suffix = {});
    TemporaryFile(TemporaryFile&& other) noexcept;
    TemporaryFile& operator=(TemporaryFile&& other) noexcept;
    ~TemporaryFile();

    const std::filesystem::path& path() const { return path_; }
    FileResult<void> write(std::string_view bytes);
    // To the disk.
    FileResult<void> sync();
    // Without `replace` it fails when there is anything at `target`.
    FileResult<void> move_to(const std::filesystem::path& target, bool replace = false);

  private:
    TemporaryFile(OpenFile file, std::filesystem::path path)
        : file_(std::move(file)), path_(std::move(path)) {}

    OpenFile file_;
    std::filesystem::path path_;  // empty once it was moved
};

// So that a new name stays after a power cut. The file itself is safe already: a failure is ignored.
void sync_folder(const std::filesystem::path& folder);

}  // namespace app
