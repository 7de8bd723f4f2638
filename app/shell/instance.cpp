#include "shell/instance.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <thread>
#include <tuple>

namespace app {

// A lock, which the system lets go however the program ends, and a pipe for those who come later. A session
// bus would do too, but isn't everywhere.
bool become_only_instance(const std::filesystem::path& data, std::function<void()> again) {
    const auto pipe_path = data / "again";
    const int lock = open((data / "lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    if (lock < 0) return true;  // a folder that can't be written to is told of by whoever writes
    if (flock(lock, LOCK_EX | LOCK_NB) != 0) {
        const int pipe = open(pipe_path.c_str(), O_WRONLY | O_NONBLOCK | O_CLOEXEC);
        if (pipe >= 0) std::ignore = write(pipe, "!", 1);
        return false;
    }
    unlink(pipe_path.c_str());
    if (mkfifo(pipe_path.c_str(), 0600) != 0) return true;
    // Open for writing too, so that reading waits instead of ending.
    const int pipe = open(pipe_path.c_str(), O_RDWR | O_CLOEXEC);
    if (pipe < 0) return true;
    std::thread([pipe, again = std::move(again)] {
        for (char sign; read(pipe, &sign, 1) == 1;) again();
    }).detach();
    return true;
}

}  // namespace app
