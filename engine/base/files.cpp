#include "base/files.h"

#include <fcntl.h>
#include <stdio.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <system_error>

#include "base/temp_name.h"

namespace stage {
namespace {

namespace fs = std::filesystem;

auto system_error(int code = errno) {
    return fail(std::generic_category().message(code));
}

struct File {
    int fd;
    explicit File(int fd) : fd(fd) {}
    File(const File&) = delete;
    ~File() {
        if (fd >= 0) ::close(fd);
    }
};

Result<void, std::string> check_regular(const struct stat& info) {
    if (S_ISREG(info.st_mode)) return {};
    if (S_ISDIR(info.st_mode)) return system_error(EISDIR);
    return fail(std::string("Not a regular file"));
}

}  // namespace

Result<std::string, std::string> read_file(const std::string& path, uint64_t most) {
    File file(::open(path.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC));
    struct stat info;
    if (file.fd < 0 || ::fstat(file.fd, &info) < 0) return system_error();
    TRY(check_regular(info));
    if (uint64_t(info.st_size) > most) return system_error(EFBIG);

    // One byte more than the file's size, so that the last read reports the end. Some files report no size.
    std::string content(size_t(info.st_size) + 1, '\0');
    for (size_t size = 0;;) {
        if (size > most) return system_error(EFBIG);
        if (size == content.size()) content.resize(size * 2 + 4096);
        ssize_t got = ::read(file.fd, content.data() + size, content.size() - size);
        if (got < 0 && errno == EINTR) continue;
        if (got < 0) return system_error();
        if (got == 0) {
            content.resize(size);
            return content;
        }
        size += size_t(got);
    }
}

namespace {

// The file that a chain of links leads to, even if it doesn't exist yet.
fs::path real_target(fs::path path) {
    std::error_code error;
    for (int links = 0; links < 40 && fs::is_symlink(path, error); ++links) {
        path = path.parent_path() / fs::read_symlink(path, error);
    }
    return path;
}

Result<void, std::string> write_all(int fd, std::string_view content) {
    while (!content.empty()) {
        ssize_t written = ::write(fd, content.data(), content.size());
        if (written < 0 && errno == EINTR) continue;
        if (written < 0) return system_error();
        content.remove_prefix(size_t(written));
    }
    return {};
}

int create_new_file(const fs::path& folder, fs::path& name) {
    remove_leftovers_once(folder);
    for (;;) {
        name = folder / (make_temp_name() + ".tmp");
        int fd = ::open(name.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
        if (fd >= 0) mark_in_use(fd);
        if (fd >= 0 || errno != EEXIST) return fd;
    }
}

Result<void, std::string> fill_and_rename(int fd, std::string_view content, const fs::path& from,
                                          const fs::path& to) {
    struct stat old;
    if (::stat(to.c_str(), &old) == 0) {
        TRY(check_regular(old));
        // The system lets us rename over a read-only file, but nobody expects such a file to change.
        if (::faccessat(AT_FDCWD, to.c_str(), W_OK, AT_EACCESS) < 0) return system_error();
        ::fchmod(fd, old.st_mode & 0777);
    }
    TRY(write_all(fd, content));
    if (::fsync(fd) < 0 || ::rename(from.c_str(), to.c_str()) < 0) return system_error();
    return {};
}

}  // namespace

Result<void, std::string> write_file(const std::string& path, std::string_view content) {
    fs::path target = real_target(path), temporary;
    fs::path folder = target.has_parent_path() ? target.parent_path() : ".";
    File file(create_new_file(folder, temporary));
    if (file.fd < 0) return system_error();

    auto done = fill_and_rename(file.fd, content, temporary, target);
    if (!done) {
        ::unlink(temporary.c_str());
        return done;
    }
    // The new name reaches the disk when the folder is synced. The content is safe already, so a failure here
    // doesn't matter.
    File directory(::open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    if (directory.fd >= 0) ::fsync(directory.fd);
    return {};
}

Result<void, std::error_code> move_file_no_replace(const std::string& from, const std::string& to) {
    auto error = [](int code) { return fail(std::error_code(code, std::generic_category())); };
    if (::renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0) return {};
    if (errno != EINVAL && errno != ENOSYS) return error(errno);
    // Some drives can't do it in one step. Linking a second name never replaces a file either.
    if (::link(from.c_str(), to.c_str()) == 0) {
        ::unlink(from.c_str());
        return {};
    }
    if (errno != EPERM && errno != EOPNOTSUPP) return error(errno);
    struct stat found;
    if (::lstat(to.c_str(), &found) == 0) return error(EEXIST);
    if (::rename(from.c_str(), to.c_str()) < 0) return error(errno);
    return {};
}

}  // namespace stage
