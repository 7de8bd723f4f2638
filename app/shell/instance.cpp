#include "shell/instance.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstddef>
#include <fstream>
#include <thread>

#include "base/message.h"
#include "base/sha256.h"
#include "files/open_file.h"
#include "system/tools.h"

namespace app {

using namespace std::chrono_literals;
namespace fs = std::filesystem;

namespace {

constexpr size_t max_permission = 1000;
std::atomic<bool> is_leaving = false;

// Programs that start later connect to this name. It is still taken if somebody deletes the data folder, and
// the lock with it, while the program runs. A session bus would work too, but isn't available everywhere.
struct SocketName {
    sockaddr_un address = {};
    socklen_t size = 0;

    explicit SocketName(const fs::path& data) {
        std::error_code error;
        const fs::path real = fs::canonical(data, error);
        const std::string name = stage::fill(
            "{}/{}", app_identifier, stage::digest_hex(stage::sha256((error ? data : real).native())));
        address.sun_family = AF_UNIX;
        // A name that begins with a zero lies in no folder.
        name.copy(address.sun_path + 1, sizeof address.sun_path - 1);
        size = socklen_t(offsetof(sockaddr_un, sun_path) + 1 + name.size());
    }
    const sockaddr* get() const { return reinterpret_cast<const sockaddr*>(&address); }
};

void limit_waiting(const OpenFile& socket) {
    const timeval patience = {2, 0};  // the other program may be busy
    // Connecting counts as sending. It has to wait if the other program has stopped listening.
    for (const int direction : {SO_RCVTIMEO, SO_SNDTIMEO})
        setsockopt(socket.number(), SOL_SOCKET, direction, &patience, sizeof patience);
}

OpenFile new_socket() {
    return OpenFile(socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0));
}

bool is_own_user(const OpenFile& socket) {
    ucred peer = {};
    socklen_t size = sizeof peer;
    return getsockopt(socket.number(), SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0 && peer.uid == getuid();
}

enum class Other : uint8_t {
    Called,
    Silent,  // has just started, is about to end, or was killed a moment ago
    OfAnotherUser,
};
Other call_other(const SocketName& name, const std::string& permission) {
    const OpenFile other = new_socket();
    limit_waiting(other);
    if (connect(other.number(), name.get(), name.size) != 0) return Other::Silent;
    if (!is_own_user(other)) return Other::OfAnotherUser;
    send(other.number(), permission.data(), std::min(permission.size(), max_permission), MSG_NOSIGNAL);
    shutdown(other.number(), SHUT_WR);
    char heard = 0;
    return recv(other.number(), &heard, 1, 0) == 1 ? Other::Called : Other::Silent;
}

void answer_others(const OpenFile& listener, const StartedAgain& again) {
    for (;;) {
        const OpenFile other(accept4(listener.number(), nullptr, nullptr, SOCK_CLOEXEC));
        if (!other) std::this_thread::sleep_for(50ms);
        if (!other || is_leaving || !is_own_user(other)) continue;
        limit_waiting(other);
        char permission[max_permission];
        const ssize_t size = recv(other.number(), permission, sizeof permission, MSG_WAITALL);
        if (size < 0) continue;
        again({permission, size_t(size)});
        send(other.number(), "!", 1, MSG_NOSIGNAL);
    }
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

// The system releases the lock and the name however the program ends.
bool become_only_instance(const fs::path& data, const std::string& permission, StartedAgain again) {
    const int lock = open((data / "lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    if (lock < 0) return true;  // if the folder isn't writable, whoever writes there will report it
    const SocketName name(data);
    OpenFile listener = new_socket();
    const auto end = std::chrono::steady_clock::now() + 20s;
    for (;; std::this_thread::sleep_for(20ms)) {
        const bool is_locked = flock(lock, LOCK_EX | LOCK_NB) == 0;
        if (is_locked && bind(listener.number(), name.get(), name.size) == 0) break;
        const Other other = call_other(name, permission);
        if (is_locked && other == Other::OfAnotherUser) return true;  // who may keep the name for ever
        if (other == Other::Called || std::chrono::steady_clock::now() > end) return close(lock), false;
    }
    is_leaving = false;
    if (listen(listener.number(), 8) != 0) return true;
    std::thread([listener = std::move(listener), again = std::move(again)] {
        answer_others(listener, again);
    }).detach();
    return true;
}

void make_way() {
    is_leaving = true;
}

}  // namespace app
