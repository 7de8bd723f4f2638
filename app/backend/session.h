// The saved login at the product's own service, and requests that use it. Errors are texts for users.
#pragma once

#include "backend/http.h"
#include "base/json/value.h"
#include "command/command.h"

namespace app {

template <class T>
using BackendAnswer = stage::Result<T, std::string>;

// The name of the login in the user's keyring, and of the marker that records its existence.
inline constexpr const char* backend_session_account = "mivex_api_session";
inline constexpr const char* backend_session_marker = "mivex_api.saved";

bool has_saved_backend_login();
// Returns what `log_in_to_backend` stored, or nothing if nobody is logged in at the address in the settings.
BackendAnswer<std::optional<stage::JsonValue>> load_backend_session(App& app);
std::string backend_base_url();

// `path` begins with a slash and becomes part of the address unchanged.
BackendAnswer<stage::JsonValue> call_backend_json(App& app, const std::string& method,
                                                  const std::string& path,
                                                  const std::optional<stage::JsonValue>& body = {});
// For binary answers. Only successful ones are returned.
BackendAnswer<HttpReply> send_backend_request(App& app, const std::string& method, const std::string& path,
                                              std::string body = {}, HttpHeaders headers = {});
// For requests that need no login.
BackendAnswer<HttpReply> send_to_backend(HttpRequest request);
// Returns the answer's JSON, or the reason why it is an error.
BackendAnswer<stage::JsonValue> check_backend_response(const HttpReply& reply);

}  // namespace app
