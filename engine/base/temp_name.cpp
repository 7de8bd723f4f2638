/*
 * Makes names for temporary files and folders, and deletes those whose process is gone. owner_of
 * reads the process back out of a name, and in_use checks both that process and the lock that
 * mark_in_use takes. remove_leftovers deletes an entry only if neither shows a user, and leaves
 * names of any other form alone.
 */
#include "base/temp_name.h"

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

#include "base/message.h"
#include "base/text/number_text.h"

namespace stage {
namespace {

namespace fs = std::filesystem;

constexpr std::string_view prefix = ".stage-", file_end = ".tmp";

// Returns the process that one of our names belongs to, or nothing if the name isn't ours.
std::optional<pid_t> owner_of(std::string_view name) {
    if (!name.starts_with(prefix)) return {};
    name.remove_prefix(prefix.size());
    if (name.ends_with(file_end)) name.remove_suffix(file_end.size());
    size_t dash = name.find('-');
    // ".stage-812-3.tmp" has become "812-3" by now, which gives process 812.
    if (dash == name.npos || name.find_first_not_of("0123456789-") != name.npos) return {};
    std::optional<int64_t> id = parse_integer(name.substr(0, dash));
    // kill takes 0 and negative numbers for groups of processes, so they must not get as far as
    // in_use.
    if (!id || !parse_integer(name.substr(dash + 1)) || *id <= 0 || *id > INT32_MAX) return {};
    return pid_t(*id);
}

// Checks two signs, since either can mislead: processes in other containers can't be seen, and a new file
// isn't marked yet.
bool in_use(const fs::path& path, pid_t owner) {
    // Signal 0 only asks whether the process exists. An error such as EPERM means that it does,
    // under another user.
    if (::kill(owner, 0) == 0 || errno != ESRCH) return true;
    int fd = ::open(path.c_str(), O_RDONLY | O_NONBLOCK | O_NOFOLLOW | O_CLOEXEC);
    // What can't be opened is kept. That includes symbolic links, which O_NOFOLLOW refuses.
    if (fd < 0) return true;
    struct stat info;
    bool used = ::fstat(fd, &info) != 0 || info.st_uid != ::geteuid() || ::flock(fd, LOCK_EX | LOCK_NB) != 0;
    ::close(fd);
    return used;
}

}  // namespace

std::string make_temp_name() {
    static std::atomic<uint64_t> counter = 0;
    return fill("{}{}-{}", prefix, ::getpid(), counter++);
}

void mark_in_use(int fd) {
    ::flock(fd, LOCK_EX | LOCK_NB);
}

void remove_leftovers(const fs::path& folder) {
    std::error_code error;
    for (fs::directory_iterator entries(folder.empty() ? "." : folder, error), end; !error && entries != end;
         entries.increment(error)) {
        std::optional<pid_t> owner = owner_of(entries->path().filename().native());
        // A failed removal must not end the loop, which stops once `error` is set.
        std::error_code ignored;
        if (owner && !in_use(entries->path(), *owner)) fs::remove_all(entries->path(), ignored);
    }
}

void remove_leftovers_once(const fs::path& folder) {
    static std::mutex lock;
    static std::set<fs::path> cleaned;
    {
        std::lock_guard guard(lock);
        if (!cleaned.insert(folder).second) return;
    }
    remove_leftovers(folder);
}

}  // namespace stage
