// A small HTTP/1.1 server on the loopback interface. It handles one request per connection, each on its own
// thread. The handler decides what to read and what to refuse.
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

// Removes the white space around a header's value.
std::string_view trimmed(std::string_view text);

struct HttpHead {
    std::string method, target;
    std::vector<std::pair<std::string, std::string>> headers;  // names in lower case

    // Returns the last header with that name, or null.
    const std::string* find(std::string_view name) const;
};

struct LoopbackPeers;

constexpr size_t small_body = 1 << 20;  // such bodies don't wait for others

class HttpConnection {
  public:
    HttpConnection(int socket, LoopbackPeers& peers) : socket_(socket), peers_(peers) {}
    HttpConnection(const HttpConnection&) = delete;
    ~HttpConnection();

    // Reads up to the blank line. Returns nothing if the head is too long, too late or not UTF-8.
    std::optional<HttpHead> read_head(size_t max_bytes, std::chrono::milliseconds time);
    // Read one line including its end, or exactly `size` bytes. They return nothing if the line is too long,
    // or if the peer has gone or is too slow.
    std::optional<std::string> read_line(size_t max_bytes);
    std::optional<std::string> read(size_t bytes);
    // Must be called before reading `bytes` of a body. Large bodies wait until there is room among those of
    // all peers, and peers that hardly send anything lose their place. The room is released once the request
    // is served. Returns false if it takes too long.
    bool reserve(size_t bytes);
    // Returns false if the peer has gone.
    bool write(std::string_view bytes);
    // Tells whether the peer belongs to the user who runs this program. Peers that have closed their end
    // don't.
    bool is_own_user() const;

  private:
    friend struct LoopbackPeers;
    friend class LoopbackServer;
    using Time = std::chrono::steady_clock::time_point;
    bool fill(Time deadline);
    void end();       // the peer still gets what was written
    void break_up();  // from any thread; nothing more can be read

    int socket_;
    LoopbackPeers& peers_;
    size_t reserved_ = 0;
    std::string buffer_;                     // read but not used yet
    Time::duration lag_{0};                  // how long we have waited in vain; what arrives makes up for it
    std::atomic<Time> silent_since_{never};  // while waiting for the peer, `lag_` included
    static constexpr Time never = Time::max();
};

class LoopbackServer {
  public:
    // Port 0 means any free one. Up to 256 connections are served at once. Another one replaces the one whose
    // peer has been silent longest, or waits if all are being answered.
    static stage::Result<std::unique_ptr<LoopbackServer>, std::string> start(
        uint16_t port, std::function<void(HttpConnection&)> serve);
    ~LoopbackServer();
    uint16_t port() const { return port_; }

  private:
    std::shared_ptr<LoopbackPeers> peers_;
    uint16_t port_ = 0;
};

}  // namespace app
