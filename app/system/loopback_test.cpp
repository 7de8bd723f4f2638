// Tests the server with badly behaved peers.
#include "system/loopback.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <future>
#include <thread>

namespace app {
namespace {

using namespace std::chrono_literals;

// A blocking client that owns its socket. Nothing here sets a timeout, so a server that neither
// answers nor closes makes `read` hang instead of failing.
class Peer {
  public:
    explicit Peer(uint16_t port) : socket_(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
        sockaddr_in address = {};
        address.sin_family = AF_INET;
        address.sin_port = htons(port);
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        // A failed connection is only recorded and the test goes on. The kernel completes
        // connections by itself, so success doesn't show that the server has accepted this one
        // yet.
        EXPECT_EQ(connect(socket_, reinterpret_cast<sockaddr*>(&address), sizeof address), 0);
    }
    // Leaves -1 behind, so that the emptied object doesn't close the descriptor when a growing
    // vector moves its peers.
    Peer(Peer&& other) noexcept : socket_(std::exchange(other.socket_, -1)) {}
    ~Peer() {
        if (socket_ >= 0) close(socket_);
    }
    void send(std::string_view text) const {
        // Without MSG_NOSIGNAL, sending to a closed connection would raise SIGPIPE and end the
        // whole test program.
        EXPECT_EQ(::send(socket_, text.data(), text.size(), MSG_NOSIGNAL), ssize_t(text.size()));
    }
    // The result doesn't matter, because the server is expected to drop slow peers while they
    // still send.
    void drip() const { std::ignore = ::send(socket_, " ", 1, MSG_NOSIGNAL); }
    // Makes a single `recv` call, which is enough for the short answers here. A closed connection
    // (0) and an error (-1) both give an empty text.
    std::string read() const {
        char text[100];
        return {text, size_t(std::max<ssize_t>(recv(socket_, text, sizeof text, 0), 0))};
    }

  private:
    int socket_;
};

constexpr std::string_view request = "GET / HTTP/1.1\r\n\r\n";

// 601 connections compete for 256 places. Each silent one could hold its handler for 30 s, so an
// answer within 5 s shows that silent peers were replaced and didn't merely time out. Both ends
// live in this process, which takes up to 601 + 256 = 857 descriptors for the connections.
TEST(LoopbackServer, SilentPeersGiveWay) {
    const auto server = LoopbackServer::start(0, [](HttpConnection& peer) {
        if (peer.read_head(1000, 30s)) peer.write("yes");
    });
    const auto begin = std::chrono::steady_clock::now();
    std::vector<Peer> silent;
    for (int i = 0; i < 600; ++i) silent.emplace_back((*server)->port());
    const Peer late((*server)->port());
    late.send(request);
    EXPECT_EQ(late.read(), "yes");
    EXPECT_LT(std::chrono::steady_clock::now() - begin, 5s);
    // The first peer has been silent longest, so its connection must be closed by now.
    EXPECT_EQ(silent.front().read(), "");
}

// A body is only read once there is room for it, and a peer that sends nothing or next to nothing of it loses
// its room.
TEST(LoopbackServer, LargeBodiesTakeTurns) {
    // 20 MiB is well above `small_body` (1 MiB), so these bodies have to wait for room. The test
    // expects that two of them never fit at once.
    constexpr size_t size = 20 << 20;
    std::atomic<int> at_once = 0, most = 0;
    const auto server = LoopbackServer::start(0, [&](HttpConnection& peer) {
        if (!peer.read_head(1000, 5s) || !peer.reserve(size)) return;
        most = std::max(most.load(), ++at_once);
        const bool whole = peer.read(size).has_value();
        // Counts down before the handler returns. The room of a served request is released only
        // after that, so its successor can't be counted together with it.
        --at_once;
        if (whole) peer.write("yes");
    });
    std::vector<Peer> slow;
    for (int i = 0; i < 4; ++i) slow.emplace_back((*server)->port()).send(request);
    // Two peers send about 50 bytes a second, at which rate 20 MiB would take days, and the other
    // two send no body at all. The thread is declared after `slow`, so it is stopped and joined
    // before those sockets close.
    const std::jthread dripping([&](const std::stop_token& end) {
        for (; !end.stop_requested(); std::this_thread::sleep_for(20ms)) slow[0].drip(), slow[1].drip();
    });
    const Peer last((*server)->port());
    last.send(request);
    // The body is normally more than the socket buffers hold, so this blocks until the server has
    // made room and reads it.
    last.send(std::string(size, ' '));
    EXPECT_EQ(last.read(), "yes");
    EXPECT_EQ(most, 1);
}

TEST(LoopbackServer, APeerThatHasGoneBelongsToNobody) {
    std::promise<void> gone;
    std::promise<bool> own[2];
    std::atomic<int> count = 0;
    const auto server = LoopbackServer::start(0, [&](HttpConnection& peer) {
        if (!peer.read_head(1000, 5s)) return;
        const int number = count++;
        // The second handler waits here until its client has closed the socket. Otherwise the
        // check could run while the connection still has an owner.
        if (number == 1) gone.get_future().wait();
        own[number].set_value(peer.is_own_user());
        peer.write("yes");
    });
    const Peer here((*server)->port());
    here.send(request);
    // Waiting for the answer makes sure that this connection got number 0 before the next one is
    // opened.
    EXPECT_EQ(here.read(), "yes");
    // The temporary peer is destroyed at the end of this statement, which closes its socket before
    // `gone` is set.
    Peer((*server)->port()).send(request);
    gone.set_value();
    EXPECT_TRUE(own[0].get_future().get());
    EXPECT_FALSE(own[1].get_future().get());
}

}  // namespace
}  // namespace app
