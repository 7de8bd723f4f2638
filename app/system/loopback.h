// A small HTTP/1.1 server on the loopback interface: one request for each connection, each on a thread of its
// own. Whoever serves decides what to read and what to refuse.
#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"

namespace app {

// Of a header, without the white space around it.
std::string_view trimmed(std::string_view text);

struct HttpHead {
    std::string method, target;
    std::vector<std::pair<std::string, std::string>> headers;  // names in lower case

    // The last header of that name.
    const std::string* find(std::string_view name) const;
};

struct LoopbackPeers;

class HttpConnection {
  public:
    HttpConnection(int socket, LoopbackPeers& peers) : socket_(socket), peers_(peers) {}
    HttpConnection(const HttpConnection&) = delete;
    ~HttpConnection();

    // Up to the blank line. None when it is longer, isn't there in time, or isn't UTF-8.
    std::optional<HttpHead> read_head(size_t max_bytes, std::chrono::milliseconds time);
    // One line with its end, at most so long; exactly so many bytes. None when the peer has gone or waits too
    // long.
    std::optional<std::string> read_line(size_t max_bytes);
    std::optional<std::string> read(size_t bytes);
    // Before so many bytes of a body are read, in all: large ones wait until there is room among those of all
    // peers, and who holds some without sending on gives way. It is free again when the request was served.
    // False when there is none for long.
    bool reserve(size_t bytes);
    // False when the peer has gone.
    bool write(std::string_view bytes);
    // Does the peer belong to the user who runs this program? One that has closed its end belongs to nobody.
    bool is_own_user() const;

  private:
    friend struct LoopbackPeers;
    friend class LoopbackServer;
    using Time = std::chrono::steady_clock::time_point;
    bool fill(Time deadline);
    void end();       // what was written still arrives
    void break_up();  // from any thread: it can't be read any more

    int socket_;
    LoopbackPeers& peers_;
    size_t reserved_ = 0;
    std::string buffer_;                     // read, but not taken yet
    std::atomic<Time> silent_since_{never};  // while it waits for the peer
    static constexpr Time never = Time::max();
};

class LoopbackServer {
  public:
    // Port 0: any free one. At most 256 connections at once: a further one takes the place of that whose peer
    // has been silent longest, or waits while all are being answered.
    static stage::Result<std::unique_ptr<LoopbackServer>, std::string> start(
        uint16_t port, std::function<void(HttpConnection&)> serve);
    ~LoopbackServer();
    uint16_t port() const { return port_; }

  private:
    std::shared_ptr<LoopbackPeers> peers_;
    uint16_t port_ = 0;
};

}  // namespace app
