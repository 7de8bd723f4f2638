/*
 * Tests which addresses count as public, and the bounds that send_http sets for answers and
 * connections. Two local services play the outside world: one serves a page and a redirect, the
 * other must never be reached through it. Since both run on this machine, the test swaps the
 * global address rule for one that allows a single port.
 */
#include "backend/http.h"

#include <arpa/inet.h>
#include <netinet/in.h>

#include "backend/stand_in.h"

namespace app {
namespace {

// Tries IPv4 first, then IPv6, both written into the same storage.
bool is_public(const char* text) {
    sockaddr_storage address = {};
    auto* v4 = reinterpret_cast<sockaddr_in*>(&address);
    auto* v6 = reinterpret_cast<sockaddr_in6*>(&address);
    if (inet_pton(AF_INET, text, &v4->sin_addr) == 1) {
        address.ss_family = AF_INET;
    } else if (inet_pton(AF_INET6, text, &v6->sin6_addr) == 1) {
        address.ss_family = AF_INET6;
    }
    return is_public_address(reinterpret_cast<const sockaddr&>(address));
}

TEST(Http, KnowsPublicAddresses) {
    for (const char* text : {"1.1.1.1", "100.63.0.1", "172.32.0.1", "192.169.0.1", "2606:4700::1111",
                             "::ffff:1.1.1.1", "64:ff9b::101:101"}) {
        EXPECT_TRUE(is_public(text)) << text;
    }
    for (const char* text :
         {"0.0.0.0", "10.1.2.3", "100.64.0.1", "127.0.0.53", "169.254.169.254", "172.31.0.1", "192.168.0.1",
          "224.0.0.1", "255.255.255.255", "::", "::1", "fe80::1", "fd00::1", "ff02::1", "::ffff:127.0.0.1",
          "64:ff9b::a00:1", "2002:7f00:1::"}) {
        EXPECT_FALSE(is_public(text)) << text;
    }
}

// Global because the rule is a plain function pointer, so its lambda can't capture anything.
uint16_t allowed_port = 0;

TEST(Http, AnswersForStrangersHaveBounds) {
    StandInService page, inner;
    page.answer("GET /page", {.body = "12345"});
    page.answer("GET /inner", {.status = 302, .headers = "Location: " + inner.address() + "/secret\r\n"});
    inner.answer("GET /secret", {.body = "secret"});
    HttpRequest request{.url = page.address() + "/page", .max_reply = 5};
    EXPECT_EQ(send_http(request)->body, "12345");
    request.max_reply = 4;
    EXPECT_EQ(send_http(request)->cut, "the answer is too long");
    // Clears the list of requests, so that the check below sees only later ones.
    page.asked();

    request = {.url = page.address() + "/page", .public_only = true};
    EXPECT_EQ(send_http(request).error(), "the address isn't a public one");
    EXPECT_TRUE(page.asked().empty());

    allowed_port = uint16_t(std::stoi(page.address().substr(page.address().rfind(':') + 1)));
    public_address_rule = [](const sockaddr& address) {
        return ntohs(reinterpret_cast<const sockaddr_in&>(address).sin_port) == allowed_port;
    };
    EXPECT_EQ(send_http(request)->body, "12345");
    request.url = page.address() + "/inner";
    // The first connection is allowed, the redirect's isn't. Its status 302 doesn't make it a
    // reply.
    EXPECT_EQ(send_http(request).error(), "the address isn't a public one");
    EXPECT_TRUE(inner.asked().empty());
    // The rule is shared by the whole program, so later tests would keep this one.
    public_address_rule = is_public_address;
}

}  // namespace
}  // namespace app
