#include "shell/instance.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/ioctl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <chrono>
#include <fstream>
#include <thread>
#include <utility>

namespace app {

using namespace std::chrono_literals;
namespace fs = std::filesystem;

namespace {

// Programs that start later write to this pipe. A session bus would work too, but isn't available everywhere.
fs::path pipe_in(const fs::path& data) {
    return data / "again";
}

// Returns false if nobody listens, because the other program has just started, is about to end, or was killed
// a moment ago.
bool call_other(const fs::path& data, std::string permission) {
    const int pipe = open(pipe_in(data).c_str(), O_WRONLY | O_NONBLOCK | O_CLOEXEC);
    if (pipe < 0) return false;
    permission += '\n';
    int unheard = write(pipe, permission.data(), permission.size()) == ssize_t(permission.size());
    const bool called = unheard;
    for (int tries = 0; unheard && tries < 50; ++tries) {
        std::this_thread::sleep_for(10ms);
        ioctl(pipe, FIONREAD, &unheard);
    }
    close(pipe);
    return called && !unheard;
}

}  // namespace

std::string permission_to_focus() {
    std::ifstream variables("/proc/self/environ");
    for (std::string each; std::getline(variables, each, '\0');) {
        for (const std::string_view name : {"XDG_ACTIVATION_TOKEN=", "DESKTOP_STARTUP_ID="}) {
            if (each.starts_with(name) && each.size() < 1000) return each.substr(name.size());
        }
    }
    return {};
}

// The system releases the lock however the program ends.
bool become_only_instance(const fs::path& data, const std::string& permission, StartedAgain again) {
    const int lock = open((data / "lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    if (lock < 0) return true;  // if the folder isn't writable, whoever writes there will report it
    for (const auto end = std::chrono::steady_clock::now() + 20s; flock(lock, LOCK_EX | LOCK_NB) != 0;) {
        if (call_other(data, permission) || std::chrono::steady_clock::now() > end) return close(lock), false;
        std::this_thread::sleep_for(20ms);
    }
    make_way(data);  // removes what a crashed program left behind
    if (mkfifo(pipe_in(data).c_str(), 0600) != 0) return true;
    // Also opened for writing, so that reading waits instead of ending.
    const int pipe = open(pipe_in(data).c_str(), O_RDWR | O_CLOEXEC);
    if (pipe < 0) return true;
    std::thread([pipe, again = std::move(again)] {
        std::string line;
        for (char sign; read(pipe, &sign, 1) == 1;) {
            if (sign != '\n')
                line += sign;
            else
                again(std::exchange(line, {}));
        }
    }).detach();
    return true;
}

void make_way(const fs::path& data) {
    unlink(pipe_in(data).c_str());
}

}  // namespace app
