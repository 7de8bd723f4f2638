/*
 * Serves JSON-RPC messages that arrive as HTTP requests on a loopback port. For a connection,
 * serve_mcp_connection reads the head, lets refuse_mcp_request screen it, and passes it to
 * answer_request, which finds the endpoint, reads the body and has its messages answered. An empty
 * optional on this path means that the peer has gone and gets no reply, whereas a refusal is a
 * reply with its own status. At the start a port is bound under `start_lock`, recorded in the
 * shared state, and then published in files.
 */
#include "editor_mcp/server.h"

#include <sys/stat.h>
#include <unistd.h>

#include <charconv>

#include "agents/run_registry.h"
#include "base/json/member.h"
#include "base/message.h"
#include "base/text/ascii.h"
#include "command/page_requests.h"
#include "editor_mcp/design_rpc.h"
#include "editor_mcp/state.h"
#include "files/open_file.h"
#include "system/tools.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

// Bounds the request's head and also each line that is read within a chunked body.
constexpr size_t max_head = 65536;
constexpr auto patience = std::chrono::seconds(30);

// Reads a whole text, which may begin with "+".
template <std::unsigned_integral T>
std::optional<T> whole(std::string_view text, int base = 10) {
    // Only one sign is removed, and from_chars itself accepts no plus: "+80" gives 80, while
    // "++80" gives nothing.
    if (text.starts_with('+')) text.remove_prefix(1);
    T value = 0;
    const auto [end, error] = std::from_chars(text.begin(), text.end(), value, base);
    // from_chars stops at the first character that doesn't fit, so the end must be compared too:
    // "80x" gives nothing. So does 70000 for a uint16_t, which is out of range.
    return error == std::errc() && end == text.end() ? std::optional(value) : std::nullopt;
}

// The result points into `head`, which must outlive it. A missing header can't be told from an
// empty one.
std::string_view header(const HttpHead& head, std::string_view name) {
    const std::string* value = head.find(name);
    return value ? *value : std::string_view();
}

uint64_t content_length(const HttpHead& head) {
    return whole<uint64_t>(header(head, "content-length")).value_or(0);
}

// A browser names the host under which it looked us up, so a page that reached the loopback
// interface through another name is turned away here. The port must be a valid number but isn't
// compared with ours.
bool is_own_host(std::string_view host) {
    const size_t colon = host.find(':');
    const std::string_view name = host.substr(0, colon);
    // "localhost" alone passes with the default port of HTTP, "localhost:47821" passes with its
    // own, and "localhost:" fails because its port is empty.
    const std::string_view port = colon == host.npos ? "80" : host.substr(colon + 1);
    return (name == "127.0.0.1" || ascii_lower(name) == "localhost") && whole<uint16_t>(port);
}

// ---- Answers

struct McpReply {
    // A view, like `type`: both must refer to text that outlives the reply, such as a literal.
    std::string_view status;
    std::string body = {};
    std::string_view type = "text/plain";
    std::string headers = {};  // complete lines
};

McpReply json_reply(std::string_view status, const JsonValue& body) {
    return {status, json_text(body), "application/json"};
}

// The extra headers are inserted as they are, so each must end with its own line break. Every
// reply announces that the connection closes, so a client needs a new one for its next request.
void write_reply(HttpConnection& peer, const McpReply& reply) {
    const bool sent = peer.write(
        fill("HTTP/1.1 {}\r\nContent-Type: {}\r\nContent-Length: {}\r\n{}Cache-Control: no-cache\r\n"
             "Connection: close\r\n\r\n",
             reply.status, reply.type, reply.body.size(), reply.headers));
    if (sent && !reply.body.empty()) peer.write(reply.body);
}

constexpr std::string_view too_large = "413 Payload Too Large", busy = "503 Service Unavailable";

// ---- Bodies

struct Body {
    std::string bytes = {};
    // If this is empty, `bytes` holds the complete body.
    std::string_view refusal = {};  // the HTTP status
};

std::optional<Body> read_chunked_body(HttpConnection& peer) {
    Body body;
    for (;;) {
        const auto line = peer.read_line(max_head);
        if (!line) return {};
        // Sizes are hexadecimal and may be followed by an extension, which is cut off: "1a;x=y"
        // announces 26 bytes.
        const uint64_t size =
            whole<uint64_t>(trimmed(std::string_view(*line).substr(0, line->find(';'))), 16).value_or(0);
        if (size == 0) {
            peer.read_line(max_head);
            return body;
        }
        // Written as a subtraction because adding a huge size could overflow. It can't go below
        // zero, since what was read before has passed this same check.
        if (size > max_mcp_body - body.bytes.size()) return Body{.refusal = too_large};
        // Its length isn't known yet: two that each have a part would wait for one another.
        const size_t needed = body.bytes.size() + size;
        // The amount is the total so far, not the size of this chunk. Once the total exceeds
        // `small_body`, the largest permitted body is reserved at once.
        if (!peer.reserve(needed > small_body ? max_mcp_body : needed)) return Body{.refusal = busy};
        // The two further bytes are the line break after the chunk. If they were left, the next
        // read_line would find an empty line, which counts as size 0 and would end the body early.
        const auto piece = peer.read(size);
        if (!piece || !peer.read(2)) return {};
        body.bytes += *piece;
    }
}

// A chunked body takes precedence over a declared length. The declared length was limited by
// refuse_mcp_request already, so here only a lack of room can lead to a refusal.
std::optional<Body> read_body(HttpConnection& peer, const HttpHead& head) {
    if (ascii_lower(header(head, "transfer-encoding")).contains("chunked")) return read_chunked_body(peer);
    if (!peer.reserve(content_length(head))) return Body{.refusal = busy};
    auto bytes = peer.read(content_length(head));
    return bytes ? std::optional(Body{*std::move(bytes)}) : std::nullopt;
}

// ---- Requests

std::optional<JsonValue> answer_message(App& app, const McpEndpoint& endpoint, const JsonValue& request) {
    return endpoint.design ? design_mcp_handle_request(app, request, endpoint.session)
                           : editor_mcp_handle_request(app, request, endpoint);
}

// In JSON-RPC a message without an ID is a notification, which must not be answered, not even with
// an error.
std::optional<JsonValue> refuse_late_message(const JsonValue& request) {
    const JsonValue& id = json_at(request, {"id"});
    if (id == JsonValue()) return {};
    return jsonrpc_error_response(id, jsonrpc_too_much,
                                  "The answers of this batch are too long: this message wasn't carried out. "
                                  "Send it again in another request.");
}

McpReply answer_messages(App& app, const McpEndpoint& endpoint, std::string_view body) {
    const auto request = parse_mcp_request_body(body);
    if (!request) {
        return json_reply(
            "400 Bad Request",
            jsonrpc_error_response({}, jsonrpc_parse_error, fill("Invalid JSON: {}", request.error())));
    }
    // A single message is answered with an object, a batch with an array. In both cases 202
    // without a body says that nothing needed an answer.
    const auto* batch = request->get<JsonValue::Array>();
    if (!batch) {
        const auto answer = answer_message(app, endpoint, *request);
        return answer ? json_reply("200 OK", *answer) : McpReply{"202 Accepted"};
    }
    std::string answers = answer_mcp_batch(app, endpoint, *batch);
    return answers.empty() ? McpReply{"202 Accepted"}
                           : McpReply{"200 OK", std::move(answers), "application/json"};
}

// Clients repeat the name under which they have connected. One that connected before the program was started
// has read other documents, which may have the same revisions and IDs.
const std::string& session_start() {
    // Composed once, at the first call, and the same until the program ends. The last hyphen
    // completes the process number: without it, the prefix for process 432 would also match a name
    // from process 4321.
    static const std::string start = fill("{}-{}-", unix_time_ms(), getpid());
    return start;
}
std::string new_session() {
    static std::atomic<uint64_t> count = 0;
    return fill("{}{}", session_start(), ++count);
}
constexpr std::string_view old_session =
    "The program has been started again. Connect anew, and read the document before you edit it.";

// Returns nothing if the peer has gone.
std::optional<McpReply> answer_request(App& app, HttpConnection& peer, const HttpHead& head) {
    // The query is cut off because find_mcp_endpoint compares the path as a whole.
    std::string_view path = std::string_view(head.target).substr(0, head.target.find('?'));
    if (head.target.empty()) path = "/";
    const McpReply not_found = {"404 Not Found", "Not Found"};
    // Browsers ask this before they send JSON to another origin. The headers that permit it are
    // added by serve_mcp_connection.
    if (head.method == "OPTIONS") return McpReply{"204 No Content"};
    if (head.method == "GET" && path == "/health") {
        const auto state = editor_mcp_state(app);
        std::lock_guard guard(state->lock);
        return json_reply(
            "200 OK", JsonValue::Object{{"ok", true}, {"port", state->port}, {"server", "mivex-editor-mcp"}});
    }
    auto endpoint = find_mcp_endpoint(app, path);
    const bool is_post = head.method == "POST";
    // Unknown paths and unusual methods are settled before the body is read, so they take up no
    // room for it.
    if (!endpoint || (!is_post && head.method != "GET" && head.method != "DELETE")) return not_found;
    if (!is_post) return McpReply{"405 Method Not Allowed", "", "text/plain", "Allow: POST, OPTIONS\r\n"};
    const auto body = read_body(peer, head);
    if (!body) return {};
    if (!body->refusal.empty()) return McpReply{body->refusal, std::string(body->refusal)};
    const std::string* session = head.find("mcp-session-id");
    // The status 404 tells an MCP client that its session is over and that it has to initialize a
    // new one.
    if (session && !session->starts_with(session_start()))
        return McpReply{"404 Not Found", std::string(old_session)};
    if (session) endpoint->client = *session;
    McpReply reply = answer_messages(app, *endpoint, body->bytes);
    // A client that sent a name gets the same one back; a new one is made only for a request
    // without any.
    reply.headers = fill("Mcp-Session-Id: {}\r\n", session ? *session : new_session());
    return reply;
}

void serve_mcp_connection(App& app, HttpConnection& peer) try {
    const auto head = peer.read_head(max_head, patience);
    if (!head) return;
    // The head alone decides about a refusal, so the body of a refused request is never read.
    const auto refusal = peer.is_own_user() ? refuse_mcp_request(*head) : "403 Forbidden";
    if (refusal) return write_reply(peer, {*refusal, std::string(*refusal)});
    auto reply = answer_request(app, peer, *head);
    if (!reply) return;
    // An origin that gets this far equals `page_origin`, as refuse_mcp_request has turned away all
    // others, so repeating it admits that page alone.
    if (const std::string* origin = head->find("origin")) {
        reply->headers += fill(
            "Access-Control-Allow-Origin: {}\r\nVary: Origin\r\nAccess-Control-Allow-Methods: GET, POST, "
            "OPTIONS\r\n"
            "Access-Control-Allow-Headers: Content-Type, Accept, Authorization, Mcp-Session-Id\r\n",
            *origin);
    }
    write_reply(peer, *reply);
} catch (const std::exception&) {
    // This peer loses its connection; all others continue.
}

// ---- Start

// Always creates a new file and then replaces the old one, so that it never writes through a link.
void put_file(const fs::path& folder, std::string_view name, std::string_view text) {
    auto file = TemporaryFile::create(folder);
    // If the text can't be written, the move is skipped and the old file stays. Failures aren't
    // reported, since the server runs without these files.
    if (file && file->write(text)) (void)file->move_to(folder / name, true);
}

constexpr const char* shared_file = "/tmp/mivex-editor-mcp.json";

void write_discovery_files(uint16_t port) {
    const std::string text = json_text(JsonValue::Object{{"pid", getpid()},
                                                         {"port", port},
                                                         {"server", "mivex-editor"},
                                                         {"updated_at", unix_time_ms()},
                                                         {"url", fill("http://127.0.0.1:{}/mcp", port)}},
                                       {.pretty = true});
    // Agents should not find a program that runs for tests.
    if (!is_app_data_dir_chosen()) put_file("/tmp", fs::path(shared_file).filename().native(), text);
    // This copy is written even when the shared one was left out.
    if (const auto data = make_app_data_dir()) put_file(*data, "editor-mcp.json", text);
}

}  // namespace

std::string answer_mcp_batch(App& app, const McpEndpoint& endpoint, const JsonValue::Array& batch) {
    std::string answers;
    for (const JsonValue& each : batch) {
        // Checked before each message, so the last one carried out may take the total past the
        // limit. Later messages still get their short refusals, which keeps every request with an
        // ID answered.
        const bool is_late = answers.size() >= max_batch_answers;
        const auto answer = is_late ? refuse_late_message(each) : answer_message(app, endpoint, each);
        // The text is empty until the first answer, which therefore opens the array; the others
        // follow a comma.
        if (answer) answers += (answers.empty() ? "[" : ",") + json_text(*answer);
    }
    return answers.empty() ? answers : answers + "]";
}

std::string find_foreign_address() {
    struct stat found;
    // lstat looks at a link itself rather than its target, so the owner of the link counts. In a
    // /tmp with the sticky bit we can't replace another user's file, and agents would keep reading
    // that one.
    if (is_app_data_dir_chosen() || ::lstat(shared_file, &found) != 0 || found.st_uid == ::geteuid())
        return {};
    return shared_file;
}

std::optional<std::string_view> refuse_mcp_request(const HttpHead& head) {
    // Command-line clients usually send no origin, so a missing one is accepted.
    const std::string* origin = head.find("origin");
    if (!is_own_host(header(head, "host")) || (origin && *origin != page_origin)) return "403 Forbidden";
    const std::string_view type = header(head, "content-type");
    // Parameters are ignored, as in "application/json; charset=utf-8". Browsers may send simple
    // types such as text/plain to other sites without asking first, but not JSON.
    if (head.method == "POST" && ascii_lower(trimmed(type.substr(0, type.find(';')))) != "application/json") {
        return "415 Unsupported Media Type";
    }
    if (content_length(head) > max_mcp_body) return too_large;
    return {};
}

std::optional<McpEndpoint> find_mcp_endpoint(App& app, std::string_view path) {
    if (path == "/" || path == "/mcp") return McpEndpoint{};
    for (const ChatSurface surface : {ChatSurface::Stage, ChatSurface::Design}) {
        McpEndpoint endpoint = {.stage_mode = surface == ChatSurface::Stage,
                                .design = surface == ChatSurface::Design};
        const std::string address = fill("/mcp/{}", surface_name(surface));
        if (path == address) return endpoint;
        const auto runs = app.state.find<AgentRunRegistry>();
        // The slash keeps a longer name that merely begins with this surface's name from matching.
        // What follows it names the session of a run; an unknown one gives no endpoint.
        if (!runs || !path.starts_with(address + "/")) continue;
        auto session = runs->session(std::string(path.substr(address.size() + 1)), surface);
        if (!session) return {};
        endpoint.session = *std::move(session);
        return endpoint;
    }
    return {};
}

void editor_mcp_server_start(App& app) {
    const auto state = editor_mcp_state(app);
    // Held to the end, so that two simultaneous calls can't both bind a port. `lock` is taken only
    // for the moment in which the port is stored.
    std::lock_guard starting(state->start_lock);
    if (state->server) return;
    const auto listen = [&](uint16_t port) {
        auto server =
            LoopbackServer::start(port, [&app](HttpConnection& peer) { serve_mcp_connection(app, peer); });
        if (server) state->server = *std::move(server);
        return server.has_value();
    };
    for (uint16_t port = first_mcp_port; port <= last_mcp_port && !listen(port); ++port) continue;
    // Port 0 lets the system choose any free port, which is why the actual number is asked from
    // the server below.
    if (!state->server && !listen(0)) return;
    {
        std::lock_guard guard(state->lock);
        state->port = state->server->port();
    }
    // Comes last, so that the files never name a port that isn't bound yet.
    write_discovery_files(state->server->port());
}

const FolderLife editor_mcp_life = {
    .start =
        [](App& app) {
            editor_mcp_server_start(app);
            // Reports success even if no port could be bound; a later call of the start function
            // tries again.
            return Result<void, std::string>();
        },
    // A page that hangs or was killed hasn't saved its last seconds.
    .end = save_editor_copy,
    .page_ended =
        [](App& app, const std::string& window) {
            if (window == "main") save_editor_copy(app);
        },
};

}  // namespace app
