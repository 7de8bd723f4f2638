/*
 * Sends one HTTP request with a curl handle of its own and waits for the answer. send_http checks
 * the URL and whether secrets may go there before it connects, then sets the route, the time
 * limits and the content, and lets curl run. While curl runs, it calls back for each piece of the
 * body and, for public-only requests, for each socket. These callbacks leave their findings in
 * local variables of send_http, from which the final text for a fault is chosen. The request, the
 * URL and the header list must therefore stay alive until the transfer ends.
 */
#include "backend/http.h"

#include <curl/curl.h>

#include <algorithm>
#include <memory>

#include "base/message.h"

namespace app {

using namespace stage;

namespace {

constexpr std::pair<int, std::string_view> reasons[] = {
    {200, "OK"},
    {201, "Created"},
    {202, "Accepted"},
    {203, "Non Authoritative Information"},
    {204, "No Content"},
    {205, "Reset Content"},
    {206, "Partial Content"},
    {300, "Multiple Choices"},
    {301, "Moved Permanently"},
    {302, "Found"},
    {303, "See Other"},
    {304, "Not Modified"},
    {305, "Use Proxy"},
    {307, "Temporary Redirect"},
    {308, "Permanent Redirect"},
    {400, "Bad Request"},
    {401, "Unauthorized"},
    {402, "Payment Required"},
    {403, "Forbidden"},
    {404, "Not Found"},
    {405, "Method Not Allowed"},
    {406, "Not Acceptable"},
    {407, "Proxy Authentication Required"},
    {408, "Request Timeout"},
    {409, "Conflict"},
    {410, "Gone"},
    {411, "Length Required"},
    {412, "Precondition Failed"},
    {413, "Payload Too Large"},
    {414, "URI Too Long"},
    {415, "Unsupported Media Type"},
    {416, "Range Not Satisfiable"},
    {417, "Expectation Failed"},
    {421, "Misdirected Request"},
    {422, "Unprocessable Entity"},
    {423, "Locked"},
    {424, "Failed Dependency"},
    {426, "Upgrade Required"},
    {428, "Precondition Required"},
    {429, "Too Many Requests"},
    {431, "Request Header Fields Too Large"},
    {451, "Unavailable For Legal Reasons"},
    {500, "Internal Server Error"},
    {501, "Not Implemented"},
    {502, "Bad Gateway"},
    {503, "Service Unavailable"},
    {504, "Gateway Timeout"},
    {505, "HTTP Version Not Supported"},
    {507, "Insufficient Storage"},
    {511, "Network Authentication Required"},
};

// A status that isn't in the table gives an empty text, which status_text replaces.
std::string reason_of(int status) {
    const auto* row = std::ranges::find(reasons, status, &std::pair<int, std::string_view>::first);
    return row == std::end(reasons) ? "" : std::string(row->second);
}

// Makes a deleter type of a curl function, so that handles are freed on every return, also on the
// early ones of TRY.
template <class T, void (*end)(T*)>
struct End {
    void operator()(T* value) const { end(value); }
};
using Curl = std::unique_ptr<CURL, End<CURL, curl_easy_cleanup>>;
using Url = std::unique_ptr<CURLU, End<CURLU, curl_url_cleanup>>;
using HeaderList = std::unique_ptr<curl_slist, End<curl_slist, curl_slist_free_all>>;

// curl allocates the text, so it is copied and then freed with curl's own function. A part that
// the URL lacks gives an empty text.
std::string part_of(const Url& url, CURLUPart part) {
    char* text = nullptr;
    if (curl_url_get(url.get(), part, &text, 0) != CURLUE_OK) return "";
    std::string copy = text;
    curl_free(text);
    return copy;
}

bool is_loopback(const Url& url) {
    const std::string host = part_of(url, CURLUPART_HOST);
    return host == "127.0.0.1" || host == "localhost" || host == "[::1]";
}

// A line end within a value would start another header.
bool is_header_value(std::string_view value) {
    // The unsigned type matters for text beyond ASCII: "민" starts with the byte 235, which as a
    // signed char would be -21 and count as a control character.
    return std::ranges::none_of(value, [](unsigned char c) { return (c < 32 && c != '\t') || c == 127; });
}

Result<HeaderList, std::string> header_list(const HttpRequest& request) {
    // Disables curl's question whether a long body may be sent, which many servers don't answer.
    HeaderList list(curl_slist_append(nullptr, "Expect:"));
    for (const HttpHeaders* headers : {&request.headers, &request.secrets}) {
        for (const auto& [name, value] : *headers) {
            // The error doesn't quote the value, which may be a secret.
            if (!is_header_value(value)) return fail(std::string("failed to parse header value"));
            // curl leaves out a header without a value unless it ends in a semicolon.
            const std::string line = value.empty() ? name + ";" : name + ": " + value;
            // curl returns the head of the list it was given. The old pointer is released first,
            // or the reset would free the very list that it is about to hold.
            curl_slist* longer = curl_slist_append(list.get(), line.c_str());
            (void)list.release();
            list.reset(longer);
        }
    }
    return list;
}

// What `receive` needs to know, and what it leaves for send_http. It refers to the request, so it
// may not outlive it.
struct Receiver {
    const HttpRequest& request;
    CURL* curl;
    std::string body = {};
    bool is_too_long = false;
};

// curl's write callback; the second parameter is always 1, the third is the number of bytes. A
// result other than that number makes curl end the transfer with an error.
size_t receive(char* bytes, size_t, size_t size, void* data) {
    Receiver& receiver = *static_cast<Receiver*>(data);
    const std::string_view piece(bytes, size);
    long status = 0;
    curl_easy_getinfo(receiver.curl, CURLINFO_RESPONSE_CODE, &status);
    // Answers with another status are collected in the body even if `receive` is set, so that the
    // service's error message isn't mistaken for the content.
    if (receiver.request.receive && status >= 200 && status <= 299) {
        // Stays negative if the service didn't announce a length.
        curl_off_t length = -1;
        curl_easy_getinfo(receiver.curl, CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &length);
        return receiver.request.receive(piece, length < 0 ? std::nullopt : std::optional<uint64_t>(length))
                   ? size
                   : 0;
    }
    // Checked before the piece is added, so the body never grows beyond the limit. Five bytes fit
    // a limit of 5; with a limit of 4 the transfer ends.
    receiver.is_too_long = receiver.body.size() + size > receiver.request.max_reply;
    if (receiver.is_too_long) return 0;
    receiver.body += piece;
    return size;
}

// Opens a connection's socket in place of curl, which does so without checking the address.
curl_socket_t open_public(void* refused, curlsocktype, curl_sockaddr* to) {
    *static_cast<bool*>(refused) = !public_address_rule(to->addr);
    // The address is checked after the name was looked up, so a public name that leads to a
    // private address is refused too.
    if (!public_address_rule(to->addr)) return CURL_SOCKET_BAD;
    // Programs started meanwhile don't inherit the socket.
    return ::socket(to->family, to->socktype | SOCK_CLOEXEC, to->protocol);
}

bool is_safe(const Url& url) {
    return part_of(url, CURLUPART_SCHEME) == "https";
}

// Limits where the request may go, and where answers may redirect it. `is_refused` is set if a socket was
// refused for that reason.
void set_route(CURL* curl, const HttpRequest& request, const Url& url, bool& is_refused) {
    curl_easy_setopt(curl, CURLOPT_CURLU, url.get());
    curl_easy_setopt(curl, CURLOPT_PROTOCOLS_STR, "http,https");
    // A request that starts with https can't be redirected to plain http.
    curl_easy_setopt(curl, CURLOPT_REDIR_PROTOCOLS_STR, is_safe(url) ? "https" : "http,https");
    // The name is compared exactly. With no secrets, or just "Authorization", redirects are
    // followed; one other secret header is enough to turn them off, as curl would send it along to
    // the new host.
    const bool may_follow = std::ranges::all_of(request.secrets, [](const auto& secret) {
        return secret.first == "Authorization";  // which curl doesn't send to other hosts
    });
    // curl reads this option as a long, so the bool must be converted.
    curl_easy_setopt(curl, CURLOPT_FOLLOWLOCATION, long(may_follow && !request.is_body_secret));
    curl_easy_setopt(curl, CURLOPT_MAXREDIRS, 10L);
    if (request.public_only) {
        curl_easy_setopt(curl, CURLOPT_OPENSOCKETFUNCTION, &open_public);
        curl_easy_setopt(curl, CURLOPT_OPENSOCKETDATA, &is_refused);
    }
    // An empty text also turns off proxies from the environment. Through a proxy, open_public
    // would see the proxy's address instead of the target's, and a loopback address would mean the
    // proxy's machine.
    if (is_loopback(url) || request.public_only) curl_easy_setopt(curl, CURLOPT_PROXY, "");
}

void set_patience(CURL* curl, std::chrono::seconds time_limit) {
    // Keeps curl from using signals for its time limits, which doesn't work well with several
    // threads.
    curl_easy_setopt(curl, CURLOPT_NOSIGNAL, 1L);
    curl_easy_setopt(curl, CURLOPT_TIMEOUT, long(time_limit.count()));
    if (time_limit.count() == 0) {  // no limit, unless next to nothing arrives any more
        // Gives up after a minute below 1000 bytes per second.
        curl_easy_setopt(curl, CURLOPT_LOW_SPEED_LIMIT, 1000L);
        curl_easy_setopt(curl, CURLOPT_LOW_SPEED_TIME, 60L);
    }
}

void set_content(CURL* curl, const HttpRequest& request, const HeaderList& headers) {
    if (request.body) {
        // The size is given because the body may contain zero bytes. curl doesn't copy the body,
        // but reads it from the request during the transfer.
        curl_easy_setopt(curl, CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(request.body->size()));
        curl_easy_setopt(curl, CURLOPT_POSTFIELDS, request.body->data());
    }
    // Changes only the method's name: a PUT with a body is otherwise sent like a POST.
    curl_easy_setopt(curl, CURLOPT_CUSTOMREQUEST, request.method.c_str());
    curl_easy_setopt(curl, CURLOPT_HTTPHEADER, headers.get());
}

// An answer that broke off has both a status and a fault.
Result<HttpReply, std::string> read_reply(CURL* curl, std::string body, std::string fault) {
    long status = 0;
    curl_easy_getinfo(curl, CURLINFO_RESPONSE_CODE, &status);
    // A redirect that couldn't be followed has a status too.
    const bool has_reply = status >= 200 && !(status >= 300 && status <= 399 && !fault.empty());
    // Without an answer the status is 0 and the fault is the result. A 200 that broke off is still
    // a reply, with the fault in `cut`, while a 302 with a fault is an error.
    if (!fault.empty() && !has_reply) return fail(std::move(fault));
    // The text belongs to the curl handle and is copied into the reply before the handle is freed.
    // It stays null if there was no such header.
    const char* type = nullptr;
    curl_easy_getinfo(curl, CURLINFO_CONTENT_TYPE, &type);
    return HttpReply{int(status), reason_of(int(status)), std::move(body), std::move(fault),
                     type ? type : ""};
}

}  // namespace

std::string HttpReply::status_text() const {
    return fill("{} {}", status, reason.empty() ? "<unknown status code>" : reason);
}

Result<HttpReply, std::string> send_http(const HttpRequest& request) {
    // Runs once, at the first request; other threads that arrive meanwhile wait for it.
    static const CURLcode started = curl_global_init(CURL_GLOBAL_DEFAULT);
    const Curl curl(started == CURLE_OK ? curl_easy_init() : nullptr);
    const Url url(curl_url());
    if (!curl || !url) return fail(std::string("the HTTP client can't start"));
    if (const CURLUcode wrong = curl_url_set(url.get(), CURLUPART_URL, request.url.c_str(), 0)) {
        return fail(fill("invalid URL: {}", curl_url_strerror(wrong)));
    }
    const bool is_secret = request.is_body_secret || !request.secrets.empty();
    if (is_secret && !is_safe(url) && !is_loopback(url)) {
        return fail(std::string("https 주소가 아니면 로그인 정보를 보내지 않아요"));
    }
    const HeaderList headers = TRY(header_list(request));
    bool is_refused = false;
    set_route(curl.get(), request, url, is_refused);
    set_patience(curl.get(), request.time_limit);
    set_content(curl.get(), request, headers);
    Receiver receiver{request, curl.get()};
    curl_easy_setopt(curl.get(), CURLOPT_WRITEFUNCTION, &receive);
    curl_easy_setopt(curl.get(), CURLOPT_WRITEDATA, &receiver);
    const CURLcode wrong = curl_easy_perform(curl.get());
    // curl reports its callbacks' refusals with general errors, so the more exact reasons are
    // looked at first. If the request's own `receive` stopped the transfer, curl's text remains.
    return read_reply(curl.get(), std::move(receiver.body),
                      wrong == CURLE_OK      ? ""
                      : receiver.is_too_long ? "the answer is too long"
                      : is_refused           ? "the address isn't a public one"
                                             : curl_easy_strerror(wrong));
}

}  // namespace app
