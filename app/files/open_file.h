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
// Whether the path exists at all. Links aren't followed.
bool is_there(const std::filesystem::path& path);

// A file or folder that is closed automatically.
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
// Reads the file from the start and calls `use` for each piece.
FileResult<void> read_pieces(const OpenFile& file, const std::function<void(std::string_view)>& use);

// All unfinished files begin with this, so that no list shows them.
inline constexpr std::string_view temporary_prefix = ".tmp";

// A new file with a temporary name. It is removed automatically unless it was moved to its final place.
class TemporaryFile {
  public:
    // The name consists of the prefix, six random characters and the suffix.
    static FileResult<TemporaryFile> create(const std::filesystem::path& folder,
                                            std::string_view prefix = temporary_prefix,
                                            std::string_view suffix = {});
    TemporaryFile(TemporaryFile&& other) noexcept;
    TemporaryFile& operator=(TemporaryFile&& other) noexcept;
    ~TemporaryFile();

    const std::filesystem::path& path() const { return path_; }
    FileResult<void> write(std::string_view bytes);
    // Writes the file to the disk.
    FileResult<void> sync();
    // If `replace` isn't set, fails if `target` exists.
    FileResult<void> move_to(const std::filesystem::path& target, bool replace = false);

  private:
    TemporaryFile(OpenFile file, std::filesystem::path path)
        : file_(std::move(file)), path_(std::move(path)) {}

    OpenFile file_;
    std::filesystem::path path_;  // empty after it was moved
};

// Keeps a new name after a power cut. Errors are ignored, since the file itself is safe already.
void sync_folder(const std::filesystem::path& folder);

}  // namespace app
