/*
 * Wraps descriptors and system calls so that failures come back as results. A new file is created
 * under a random name, written, synced if needed and then moved to its place. Until that move
 * succeeds, the set path marks the file as unfinished, and the destructor removes it.
 */
#include "files/open_file.h"

#include <fcntl.h>
#include <sys/random.h>
#include <unistd.h>

#include <array>
#include <cerrno>

#include "base/files.h"

namespace app {

using namespace stage;

// Call this directly after the failed call, before another one changes errno.
std::error_code last_file_error() {
    return {errno, std::generic_category()};
}

// A link whose target is gone still counts as there.
bool is_there(const std::filesystem::path& path) {
    std::error_code error;
    return std::filesystem::exists(std::filesystem::symlink_status(path, error));
}

OpenFile::~OpenFile() {
    if (number_ >= 0) ::close(number_);
}

FileResult<struct stat> file_info(const OpenFile& file) {
    struct stat info;
    if (::fstat(file.number(), &info) < 0) return fail(last_file_error());
    return info;
}

// Each piece has at most 65536 bytes and lies in a buffer that the next read overwrites, so `use`
// must copy what it keeps. A piece may end in the middle of a character.
FileResult<void> read_pieces(const OpenFile& file, const std::function<void(std::string_view)>& use) {
    std::array<char, 1 << 16> piece;
    for (;;) {
        const ssize_t got = ::read(file.number(), piece.data(), piece.size());
        if (got < 0 && errno == EINTR) continue;
        if (got < 0) return fail(last_file_error());
        if (got == 0) return {};
        use({piece.data(), size_t(got)});
    }
}

namespace {

std::string random_name() {
    constexpr std::string_view letters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789";
    std::array<uint8_t, 6> random{};
    // The process ID is random enough, since a name that exists only means another attempt.
    if (::getrandom(random.data(), random.size(), 0) < 0) random.fill(uint8_t(::getpid()));
    std::string name;
    // There are 62 letters, so byte 200 gives index 14, which is "O".
    for (uint8_t byte : random) name += letters[byte % letters.size()];
    return name;
}

}  // namespace

FileResult<TemporaryFile> TemporaryFile::create(const std::filesystem::path& folder, std::string_view prefix,
                                                std::string_view suffix) {
    for (int tries = 0; tries < 100; ++tries) {
        std::filesystem::path path = folder / (std::string(prefix) + random_name() + std::string(suffix));
        // O_EXCL makes this fail if the name is taken, even by a link, so an existing file is
        // never opened.
        OpenFile file(::open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC, 0666));
        if (file) return TemporaryFile(std::move(file), std::move(path));
        if (errno != EEXIST) return fail(last_file_error());
    }
    return fail(std::error_code(EEXIST, std::generic_category()));
}

// The other path must become empty, or its destructor would remove the file that this object now
// owns.
TemporaryFile::TemporaryFile(TemporaryFile&& other) noexcept
    : file_(std::move(other.file_)), path_(std::exchange(other.path_, {})) {}

// After the swap, the other object closes and removes the file that this one had.
TemporaryFile& TemporaryFile::operator=(TemporaryFile&& other) noexcept {
    std::swap(file_, other.file_);
    std::swap(path_, other.path_);
    return *this;
}

TemporaryFile::~TemporaryFile() {
    if (!path_.empty()) ::unlink(path_.c_str());
}

FileResult<void> TemporaryFile::write(std::string_view bytes) {
    // A write may take only some of the bytes, so the rest is tried again.
    while (!bytes.empty()) {
        const ssize_t written = ::write(file_.number(), bytes.data(), bytes.size());
        if (written < 0 && errno == EINTR) continue;
        if (written < 0) return fail(last_file_error());
        bytes.remove_prefix(size_t(written));
    }
    return {};
}

FileResult<void> TemporaryFile::sync() {
    if (::fsync(file_.number()) < 0) return fail(last_file_error());
    return {};
}

FileResult<void> TemporaryFile::move_to(const std::filesystem::path& target, bool replace) {
    if (!replace) {
        TRY(move_file_no_replace(path_, target));
    } else if (::rename(path_.c_str(), target.c_str()) < 0) {
        return fail(last_file_error());
    }
    // Cleared only after success: if the move fails, the destructor still removes the file.
    path_.clear();
    return {};
}

void sync_folder(const std::filesystem::path& folder) {
    OpenFile open(::open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    if (open) ::fsync(open.number());
}

}  // namespace app
