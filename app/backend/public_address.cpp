// Knows which addresses belong to the public network.
#include <arpa/inet.h>
#include <netinet/in.h>

#include <algorithm>
#include <array>
#include <cstring>

#include "backend/http.h"

namespace app {

namespace {

using Bytes = std::array<uint8_t, 16>;

struct Range {
    Bytes address;
    int bits;
    bool holds(const Bytes& other) const {
        for (int bit = 0; bit < bits; ++bit) {
            if ((address[bit / 8] ^ other[bit / 8]) >> (7 - bit % 8) & 1) return false;
        }
        return true;
    }
};

constexpr Range other_v4[] = {
    {{0}, 8},           // this network
    {{10}, 8},          // private
    {{100, 64}, 10},    // behind a provider's address translation
    {{127}, 8},         // this machine
    {{169, 254}, 16},   // link-local, where rented machines also find their secrets
    {{172, 16}, 12},    // private
    {{192, 0, 0}, 24},  // protocol assignments
    {{192, 168}, 16},   // private
    {{198, 18}, 15},    // benchmarks
    {{224}, 3},         // multicast and reserved
};

// These contain an IPv4 address, which decides.
constexpr struct {
    Range range;
    int place;
} wrapped[] = {
    {{{0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0xff, 0xff}, 96}, 12},
    {{{0, 0x64, 0xff, 0x9b}, 96}, 12},
    {{{0x20, 0x02}, 16}, 2},
};
constexpr Range public_v6 = {{0x20}, 3};

bool is_public_v4(const uint8_t* address) {
    Bytes bytes = {};
    std::copy_n(address, 4, bytes.begin());
    return std::ranges::none_of(other_v4, [&](const Range& range) { return range.holds(bytes); });
}

}  // namespace

bool is_public_address(const sockaddr& address) {
    if (address.sa_family == AF_INET) {
        return is_public_v4(
            reinterpret_cast<const uint8_t*>(&reinterpret_cast<const sockaddr_in&>(address).sin_addr));
    }
    if (address.sa_family != AF_INET6) return false;
    Bytes bytes;
    std::memcpy(bytes.data(), &reinterpret_cast<const sockaddr_in6&>(address).sin6_addr, bytes.size());
    for (const auto& [range, place] : wrapped) {
        if (range.holds(bytes)) return is_public_v4(bytes.data() + place);
    }
    return public_v6.holds(bytes);
}

}  // namespace app
