// Sends requests to outside services, each on its own connection. Callers wait for the answer, so never on
// the main thread.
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

inline constexpr size_t max_http_reply = 256 << 20;  // for comparison, ten minutes of music take 10 MB

using HttpHeaders = std::vector<std::pair<std::string, std::string>>;

struct HttpRequest {
    std::string method = "GET", url = {};
    HttpHeaders headers = {};
    // Headers that identify the user to the service. They are only sent to https addresses and to this
    // machine. Redirects are followed without "Authorization", and not at all if there are other secrets.
    HttpHeaders secrets = {};
    std::optional<std::string> body = {};
    bool is_body_secret = false;         // the body is protected like `secrets`, and never follows a redirect
    std::chrono::seconds time_limit{0};  // for the whole request; 0: no limit while data arrives
    size_t max_reply = max_http_reply;   // for the body, unless `receive` takes it
    // For addresses written by strangers. Every connection, also after redirects, may only go to the public
    // network, and never through a proxy.
    bool public_only = false;
    // If set, takes the body of a successful answer piece by piece, with its length if known; the reply's own
    // body then stays empty. Returning false ends the request.
    std::function<bool(std::string_view piece, std::optional<uint64_t> length)> receive = {};
};
struct HttpReply {
    int status = 0;
    std::string reason;  // the status in words; may be empty
    std::string body;
    std::string cut = {};   // why the body ended too early, if it did
    std::string type = {};  // the header "Content-Type" as it was sent

    bool is_good() const { return status >= 200 && status <= 299; }
    std::string status_text() const;  // "404 Not Found"
};
// Any answer counts as a reply, whatever its status. The error says why there is none, and never contains a
// secret.
stage::Result<HttpReply, std::string> send_http(const HttpRequest& request);

// Tells whether the address is neither this machine nor in its own network.
bool is_public_address(const sockaddr& address);
// Decides which addresses `public_only` allows. Tests replace it, since their services run on this machine.
inline bool (*public_address_rule)(const sockaddr&) = is_public_address;

}  // namespace app
