/*
 * Creates, moves, keeps and deletes private temporary folders. Each object owns a path and an open
 * descriptor of the folder that marks it as in use.
 */
#include "stage-media/temp_dir.h"

#include <fcntl.h>
#include <stdio.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <system_error>
#include <utility>

#include "base/temp_name.h"

namespace stage {

namespace fs = std::filesystem;

MediaResult<TempMediaDir> make_temp_media_name(const fs::path& beside) {
    fs::path folder = beside.parent_path();
    remove_leftovers_once(folder);
    for (;;) {
        fs::path path = folder / make_temp_name();
        if (::mkdir(path.c_str(), 0700) == 0) {
            int lock = ::open(path.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
            if (lock >= 0) mark_in_use(lock);
            return TempMediaDir(path, lock);
        }
        // Another process or thread may have taken the name, so only this error leads to a try
        // with a new one.
        if (errno != EEXIST) return io_error(errno);
    }
}

MediaResult<TempMediaDir> make_system_temp_dir(std::string_view base_name) {
    std::error_code error;
    fs::path folder = fs::temp_directory_path(error);
    if (error) folder = "/tmp";
    // Only the parent of this path is used, so `base_name` doesn't appear in the folder's name.
    return make_temp_media_name(folder / base_name);
}

TempMediaDir::TempMediaDir(TempMediaDir&& other) noexcept
    : path_(std::exchange(other.path_, {})), lock_(std::exchange(other.lock_, -1)), kept_(other.kept_) {}

// The previous folder moves to `other` and is deleted when that is destroyed.
TempMediaDir& TempMediaDir::operator=(TempMediaDir&& other) noexcept {
    std::swap(path_, other.path_);
    std::swap(lock_, other.lock_);
    std::swap(kept_, other.kept_);
    return *this;
}

TempMediaDir::~TempMediaDir() {
    std::error_code ignored;
    // Deletes before closing the descriptor, so that the folder stays marked until it is gone.
    if (!path_.empty() && !kept_) fs::remove_all(path_, ignored);
    if (lock_ >= 0) ::close(lock_);
}

fs::path TempMediaDir::keep() {
    kept_ = true;
    fs::path visible = path_.parent_path() / path_.filename().native().substr(1);
    // Never replaces an existing folder. If renaming fails, the folder is still kept, under its
    // hidden name.
    if (::renameat2(AT_FDCWD, path_.c_str(), AT_FDCWD, visible.c_str(), RENAME_NOREPLACE) == 0) {
        path_ = visible;
    }
    return path_;
}

}  // namespace stage
