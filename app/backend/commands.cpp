/*
 * Lets pages log in to the backend and manage knowledge servers by name. Each function checks what
 * it puts into a path, passes the work on to the login functions or sends one request, and hands a
 * failure to its caller through TRY. The table at the end ties the functions to command names and
 * to the names of their arguments.
 */
#include "backend/commands.h"

#include "backend/login.h"
#include "backend/servers.h"

namespace app {

using namespace stage;

namespace {

// ---- The login

Answer<std::string> video_api_login(Caller& caller, const std::string& username,
                                    const std::string& password) {
    return TRY(log_in_to_backend(caller.app, username, password));
}

Answer<void> video_api_logout(Caller& caller) {
    TRY(log_out_of_backend(caller.app));
    return {};
}

Answer<BackendStatus> video_api_status(Caller& caller) {
    return TRY(backend_status(caller.app));
}

Answer<std::string> video_set_api_url(Caller&, const std::string& url) {
    return TRY(set_backend_url(url));
}

// ---- Knowledge servers, and the store with those of other users. Answers are passed to the page unchanged.

Answer<JsonValue> video_mcp_list(Caller& caller) {
    return TRY(call_backend_json(caller.app, "GET", "/v1/video-mcp/servers"));
}

// The slug becomes part of the path, so it is checked first: "a/../b" would otherwise lead to
// another address. The body is passed on without a check here.
Answer<JsonValue> video_mcp_save(Caller& caller, const std::string& slug, const JsonValue& body) {
    TRY(check_mcp_slug(slug));
    return TRY(call_backend_json(caller.app, "PUT", "/v1/video-mcp/servers/" + slug, body));
}

Answer<JsonValue> video_mcp_delete(Caller& caller, const std::string& slug) {
    TRY(check_mcp_slug(slug));
    return TRY(call_backend_json(caller.app, "DELETE", "/v1/video-mcp/servers/" + slug));
}

// Only the exact word "installed" selects the installed ones. Another value, even "Installed",
// gives the store's list.
Answer<JsonValue> video_mcp_store(Caller& caller, const std::string& which) {
    return TRY(call_backend_json(caller.app, "GET",
                                 which == "installed" ? "/v1/mcp-store/installed" : "/v1/mcp-store/video"));
}

Answer<JsonValue> video_mcp_store_detail(Caller& caller, const std::string& id) {
    TRY(check_store_mcp_id(id));
    return TRY(call_backend_json(caller.app, "GET", "/v1/mcp-store/video/" + id));
}

// Both directions use the same path: true sends POST, false sends DELETE.
Answer<JsonValue> video_mcp_install(Caller& caller, const std::string& id, bool install) {
    TRY(check_store_mcp_id(id));
    return TRY(
        call_backend_json(caller.app, install ? "POST" : "DELETE", "/v1/mcp-store/video/" + id + "/install"));
}

// Argument names stand in the order of the function's parameters after the caller. Swapping "slug"
// and "body" would hand each to the wrong parameter.
constexpr CommandRow rows[] = {
    row<video_api_login, "username", "password">("video_api_login"),
    row<video_api_logout>("video_api_logout"),
    row<video_api_status>("video_api_status"),
    row<video_set_api_url, "url">("video_set_api_url"),
    row<video_mcp_list>("video_mcp_list"),
    row<video_mcp_save, "slug", "body">("video_mcp_save"),
    row<video_mcp_delete, "slug">("video_mcp_delete"),
    row<video_mcp_store, "which">("video_mcp_store"),
    row<video_mcp_store_detail, "id">("video_mcp_store_detail"),
    row<video_mcp_install, "id", "install">("video_mcp_install"),
};

}  // namespace

// The span only points to the rows, which last as long as the program.
const std::span<const CommandRow> backend_commands = rows;

}  // namespace app
