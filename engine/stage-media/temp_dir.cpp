#include "stage-media/temp_dir.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <mutex>
#include <optional>
#include <set>
#include <system_error>
#include <utility>

#include "base/message.h"
#include "base/number_text.h"

namespace stage {
namespace {

namespace fs = std::filesystem;

constexpr std::string_view prefix = ".stage-";

// The process in a name of ours, else nothing.
std::optional<pid_t> owner_of(std::string_view name) {
    if (!name.starts_with(prefix)) return {};
    name.remove_prefix(prefix.size());
    size_t dash = name.find('-');
    if (dash == name.npos || name.find_first_not_of("0123456789-") != name.npos) return {};
    std::optional<int64_t> id = parse_integer(name.substr(0, dash));
    if (!id || !parse_integer(name.substr(dash + 1)) || *id <= 0 || *id > INT32_MAX) return {};
    return pid_t(*id);
}

// Two signs, since each can lie: another container's processes can't be seen, and a new folder isn't locked
// yet.
bool in_use(const fs::path& folder, pid_t owner) {
    if (::kill(owner, 0) == 0 || errno != ESRCH) return true;
    int fd = ::open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
    if (fd < 0) return true;
    struct stat info;
    bool used = ::fstat(fd, &info) != 0 || info.st_uid != ::geteuid() || ::flock(fd, LOCK_EX | LOCK_NB) != 0;
    ::close(fd);
    return used;
}

void clean_once(const fs::path& folder) {
    static std::mutex lock;
    static std::set<fs::path> cleaned;
    {
        std::lock_guard guard(lock);
        if (!cleaned.insert(folder).second) return;
    }
    remove_left_temp_dirs(folder);
}

}  // namespace

void remove_left_temp_dirs(const fs::path& folder) {
    std::error_code error;
    for (fs::directory_iterator entries(folder, error), end; !error && entries != end;
         entries.increment(error)) {
        std::optional<pid_t> owner = owner_of(entries->path().filename().native());
        std::error_code ignored;
        if (owner && !in_use(entries->path(), *owner)) fs::remove_all(entries->path(), ignored);
    }
}

MediaResult<TempMediaDir> make_temp_media_name(const fs::path& beside) {
    static std::atomic<uint64_t> counter = 0;
    fs::path folder = beside.parent_path();
    clean_once(folder.empty() ? "." : folder);
    for (;;) {
        fs::path path = folder / fill("{}{}-{}", prefix, ::getpid(), counter++);
        if (::mkdir(path.c_str(), 0700) == 0) {
            int lock = ::open(path.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
            if (lock >= 0) ::flock(lock, LOCK_EX | LOCK_NB);
            return TempMediaDir(path, lock);
        }
        if (errno != EEXIST) return io_error(errno);
    }
}

MediaResult<TempMediaDir> make_system_temp_dir(std::string_view base_name) {
    std::error_code error;
    fs::path folder = fs::temp_directory_path(error);
    if (error) folder = "/tmp";
    return make_temp_media_name(folder / base_name);
}

TempMediaDir::TempMediaDir(TempMediaDir&& other) noexcept
    : path_(std::exchange(other.path_, {})), lock_(std::exchange(other.lock_, -1)), kept_(other.kept_) {}

TempMediaDir& TempMediaDir::operator=(TempMediaDir&& other) noexcept {
    std::swap(path_, other.path_);
    std::swap(lock_, other.lock_);
    std::swap(kept_, other.kept_);
    return *this;
}

TempMediaDir::~TempMediaDir() {
    std::error_code ignored;
    if (!path_.empty() && !kept_) fs::remove_all(path_, ignored);
    if (lock_ >= 0) ::close(lock_);
}

fs::path TempMediaDir::keep() {
    kept_ = true;
    fs::path visible = path_.parent_path() / path_.filename().native().substr(1);
    if (::renameat2(AT_FDCWD, path_.c_str(), AT_FDCWD, visible.c_str(), RENAME_NOREPLACE) == 0) {
        path_ = visible;
    }
    return path_;
}

}  // namespace stage
