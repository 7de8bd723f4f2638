#include "system/loopback.h"

#include <arpa/inet.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <condition_variable>
#include <cstring>
#include <fstream>
#include <mutex>
#include <set>
#include <sstream>
#include <thread>

#include "base/message.h"
#include "base/text/ascii.h"
#include "base/text/unicode.h"

namespace app {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

namespace {

constexpr auto max_wait = 30s;  // for the peer to send or take more
// Slower peers count as silent. Programs on the same machine are a hundred times as fast.
constexpr size_t least_speed = 1 << 20;  // bytes per second
constexpr size_t max_connections = 256;
// Limits the memory for request bodies, as a parsed one can take twenty times its size. Small ones aren't
// counted.
constexpr size_t max_reserved = 32 << 20;

sockaddr_in loopback(uint16_t port) {
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    address.sin_port = htons(port);
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    return address;
}

}  // namespace

struct LoopbackPeers {
    int socket = -1;
    std::function<void(HttpConnection&)> serve;
    std::mutex lock;
    std::condition_variable left;
    std::set<std::shared_ptr<HttpConnection>> open;
    size_t reserved = 0;

    ~LoopbackPeers() { close(socket); }

    // Closes the connection whose peer has been silent longest, among those that `holds` accepts.
    void break_up_silent(auto holds, Clock::duration patience) {
        auto silent = Clock::now() - patience;
        HttpConnection* found = nullptr;
        for (const auto& each : open) {
            if (!holds(*each) || each->silent_since_.load() > silent) continue;
            silent = each->silent_since_;
            found = each.get();
        }
        if (found) found->break_up();
    }
    void enter(std::shared_ptr<HttpConnection> connection) {
        std::unique_lock guard(lock);
        while (open.size() >= max_connections) {
            break_up_silent([](const HttpConnection&) { return true; }, 0s);
            left.wait_for(guard, 20ms);  // wakes up now and then, since another peer may have fallen silent
        }
        open.insert(std::move(connection));
    }
    void leave(const std::shared_ptr<HttpConnection>& connection) {
        std::lock_guard guard(lock);
        open.erase(connection);
        left.notify_all();
    }
    void release(HttpConnection& connection) {
        std::lock_guard guard(lock);
        reserved -= std::exchange(connection.reserved_, 0);
        left.notify_all();
    }
    bool reserve(HttpConnection& connection, size_t bytes) {
        std::unique_lock guard(lock);
        for (const auto end = Clock::now() + max_wait; reserved + bytes > max_reserved;) {
            if (Clock::now() > end) return false;
            break_up_silent([](const HttpConnection& each) { return each.reserved_ > 0; }, 1s);
            left.wait_for(guard, 100ms);
        }
        reserved += bytes;
        connection.reserved_ += bytes;
        return true;
    }
};

std::string_view trimmed(std::string_view text) {
    const size_t begin = text.find_first_not_of(" \t\r\n");
    return begin == text.npos ? "" : text.substr(begin, text.find_last_not_of(" \t\r\n") + 1 - begin);
}

const std::string* HttpHead::find(std::string_view name) const {
    const std::string* found = nullptr;
    for (const auto& [each, value] : headers) {
        if (each == name) found = &value;
    }
    return found;
}

HttpConnection::~HttpConnection() {
    close(socket_);
}

void HttpConnection::end() {
    // Reads whatever the peer still sends. Otherwise the connection would be reset before it has read the
    // answer.
    shutdown(socket_, SHUT_WR);
    for (const auto end = Clock::now() + 1s; fill(end);) buffer_.clear();
}

void HttpConnection::break_up() {
    silent_since_ = never;
    shutdown(socket_, SHUT_RDWR);
}

bool HttpConnection::fill(Time deadline) {
    const auto begin = Clock::now();
    const auto left = std::chrono::duration_cast<std::chrono::milliseconds>(deadline - begin).count();
    pollfd wait = {socket_, POLLIN, 0};
    silent_since_ = begin - lag_;
    const bool has_more = left > 0 && poll(&wait, 1, int(left)) > 0;
    silent_since_ = never;
    if (!has_more) return false;
    char piece[16384];
    const ssize_t size = recv(socket_, piece, sizeof piece, 0);
    if (size <= 0) return false;
    buffer_.append(piece, size_t(size));
    const Clock::duration made_up = std::chrono::nanoseconds(1s) * size / least_speed;
    lag_ = std::max(lag_ + (Clock::now() - begin) - made_up, Clock::duration(0));
    return true;
}

std::optional<HttpHead> HttpConnection::read_head(size_t max_bytes, std::chrono::milliseconds time) {
    const auto deadline = Clock::now() + time;
    HttpHead head;
    size_t taken = 0;
    for (bool first = true;; first = false) {
        size_t end = 0;
        while ((end = buffer_.find('\n', taken)) == std::string::npos) {
            if (buffer_.size() >= max_bytes || !fill(deadline)) return {};
        }
        if (end >= max_bytes) return {};
        const std::string_view line = trimmed(std::string_view(buffer_).substr(taken, end - taken));
        taken = end + 1;
        if (!stage::is_utf8(line)) return {};
        if (first) {
            std::istringstream words{std::string(line)};
            words >> head.method >> head.target;
        } else if (line.empty()) {
            buffer_.erase(0, taken);
            return head;
        } else if (const size_t colon = line.find(':'); colon != line.npos) {
            head.headers.emplace_back(stage::ascii_lower(trimmed(line.substr(0, colon))),
                                      trimmed(line.substr(colon + 1)));
        }
    }
}

std::optional<std::string> HttpConnection::read_line(size_t max_bytes) {
    size_t end = 0;
    while ((end = buffer_.find('\n')) == std::string::npos) {
        if (buffer_.size() >= max_bytes || !fill(Clock::now() + max_wait - lag_)) return {};
    }
    if (end >= max_bytes) return {};
    std::string line = buffer_.substr(0, end + 1);
    buffer_.erase(0, end + 1);
    return line;
}

std::optional<std::string> HttpConnection::read(size_t bytes) {
    while (buffer_.size() < bytes) {
        if (!fill(Clock::now() + max_wait - lag_)) return {};
    }
    if (buffer_.size() == bytes) return std::exchange(buffer_, {});
    std::string taken = buffer_.substr(0, bytes);
    buffer_.erase(0, bytes);
    return taken;
}

bool HttpConnection::reserve(size_t bytes) {
    return bytes <= std::max(small_body, reserved_) || peers_.reserve(*this, bytes - reserved_);
}

bool HttpConnection::write(std::string_view bytes) {
    while (!bytes.empty()) {
        silent_since_ = Clock::now();
        const ssize_t size = send(socket_, bytes.data(), bytes.size(), MSG_NOSIGNAL);
        silent_since_ = never;
        if (size <= 0) return false;
        bytes.remove_prefix(size_t(size));
    }
    return true;
}

// The kernel lists the owner of each end of a connection. IPv6 sockets are in a separate table, even when
// they use IPv4.
bool HttpConnection::is_own_user() const {
    sockaddr_in peer = {}, here = {};
    socklen_t size = sizeof peer;
    if (getpeername(socket_, reinterpret_cast<sockaddr*>(&peer), &size) != 0) return false;
    size = sizeof here;
    if (getsockname(socket_, reinterpret_cast<sockaddr*>(&here), &size) != 0) return false;
    const auto entry = [](const sockaddr_in& address) {
        char text[16];
        std::snprintf(text, sizeof text, "%08X:%04X", address.sin_addr.s_addr, ntohs(address.sin_port));
        return std::string(text);
    };
    const std::pair<const char*, std::string> tables[] = {{"/proc/net/tcp", ""},
                                                          {"/proc/net/tcp6", "0000000000000000FFFF0000"}};
    for (const auto& [file, prefix] : tables) {
        std::ifstream table(file);
        std::string line;
        while (std::getline(table, line)) {
            std::istringstream words(line);
            std::string number, local, remote, skipped, owner, inode;
            words >> number >> local >> remote >> skipped >> skipped >> skipped >> skipped >> owner;
            words >> skipped >> inode;
            if (local == prefix + entry(peer) && remote == prefix + entry(here)) {
                // For an end that is closed, the kernel lists root as owner and no inode.
                return owner == std::to_string(getuid()) && inode != "0";
            }
        }
    }
    return false;
}

stage::Result<std::unique_ptr<LoopbackServer>, std::string> LoopbackServer::start(
    uint16_t port, std::function<void(HttpConnection&)> serve) {
    auto peers = std::make_shared<LoopbackPeers>();
    peers->serve = std::move(serve);
    peers->socket = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    sockaddr_in address = loopback(port);
    socklen_t size = sizeof address;
    const int again = 1;  // lets a restarted program use its port at once
    setsockopt(peers->socket, SOL_SOCKET, SO_REUSEADDR, &again, sizeof again);
    auto* const generic = reinterpret_cast<sockaddr*>(&address);
    if (peers->socket < 0 || bind(peers->socket, generic, size) != 0 || listen(peers->socket, 128) != 0 ||
        getsockname(peers->socket, generic, &size) != 0) {
        return stage::fail(std::string(std::strerror(errno)));
    }
    std::thread([peers] {
        for (;;) {
            const int socket = accept4(peers->socket, nullptr, nullptr, SOCK_CLOEXEC);
            if (socket < 0) {
                const int error = errno;
                if (error == EINVAL || error == EBADF) return;  // shut down
                std::this_thread::sleep_for(50ms);
                continue;
            }
            const timeval patience = {30, 0};  // for a peer that doesn't read
            setsockopt(socket, SOL_SOCKET, SO_SNDTIMEO, &patience, sizeof patience);
            const auto connection = std::make_shared<HttpConnection>(socket, *peers);
            peers->enter(connection);
            try {
                std::thread([peers, connection] {
                    peers->serve(*connection);
                    peers->release(*connection);
                    connection->end();
                    peers->leave(connection);
                }).detach();
            } catch (const std::system_error&) {  // no thread left; later connections may get one
                peers->leave(connection);
            }
        }
    }).detach();
    auto server = std::make_unique<LoopbackServer>();
    server->port_ = ntohs(address.sin_port);
    server->peers_ = std::move(peers);
    return server;
}

LoopbackServer::~LoopbackServer() {
    if (peers_) shutdown(peers_->socket, SHUT_RDWR);
}

}  // namespace app
