// Requests to services outside, each on a connection of its own. Whoever asks waits, so never on the main
// thread.
#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "base/result.h"

struct sockaddr;

namespace app {

inline constexpr size_t max_http_reply = 256 << 20;  // ten minutes of music take 10 MB

using HttpHeaders = std::vector<std::pair<std::string, std::string>>;

struct HttpRequest {
    std::string method = "GET", url = {};
    HttpHeaders headers = {};
    // Name the user to the service. They go to https and to this machine only, and to no other address that
    // an answer names: redirects are followed without "Authorization", and not at all with other secrets.
    HttpHeaders secrets = {};
    std::optional<std::string> body = {};
    bool is_body_secret = false;         // it goes where secrets do, and follows no redirect
    std::chrono::seconds time_limit{0};  // for all of it; 0: none while something comes
    size_t max_reply = max_http_reply;   // of its body, unless `receive` takes that
    // For addresses that strangers wrote: each connection, after redirects too, goes to the public network
    // only, past any proxy.
    bool public_only = false;
    // Takes the body of a good answer piece by piece, with its length where that is known, in place of the
    // reply; false ends the request.
    std::function<bool(std::string_view piece, std::optional<uint64_t> length)> receive = {};
};
struct HttpReply {
    int status = 0;
    std::string reason;  // the status in words; empty for one without any
    std::string body;
    std::string cut = {};   // why the body ended too early
    std::string type = {};  // "Content-Type", as the service calls it

    bool is_good() const { return status >= 200 && status <= 299; }
    std::string status_text() const;  // "404 Not Found"
};
// An answer with any status is a reply; the error tells why there is none, and never holds a secret.
stage::Result<HttpReply, std::string> send_http(const HttpRequest& request);

// Neither this machine nor one of its own network.
bool is_public_address(const sockaddr& address);
// Decides for `public_only`. Tests replace it, since their services run on this machine.
inline bool (*public_address_rule)(const sockaddr&) = is_public_address;

}  // namespace app
