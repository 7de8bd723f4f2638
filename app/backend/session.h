// The product's own service: the saved login, and requests in its name. Errors are texts for users.
#pragma once

#include "backend/http.h"
#include "base/json/value.h"
#include "command/command.h"

namespace app {

template <class T>
using BackendAnswer = stage::Result<T, std::string>;

// Where it lies in the user's keyring, and the marker that tells so.
inline constexpr const char* backend_session_account = "mivex_api_session";
inline constexpr const char* backend_session_marker = "mivex_api.saved";

bool has_saved_backend_login();
// What `log_in_to_backend` stored. None when nobody is logged in at the address that the settings name now.
BackendAnswer<std::optional<stage::JsonValue>> load_backend_session(App& app);
std::string backend_base_url();

// `path` begins with a slash and stands in the address as it is.
BackendAnswer<stage::JsonValue> call_backend_json(App& app, const std::string& method,
                                                  const std::string& path,
                                                  const std::optional<stage::JsonValue>& body = {});
// For bytes. Only good answers come back.
BackendAnswer<HttpReply> send_backend_request(App& app, const std::string& method, const std::string& path,
                                              std::string body = {}, HttpHeaders headers = {});
// For what needs no login.
BackendAnswer<HttpReply> send_to_backend(HttpRequest request);
// What an answer says, or why it is none.
BackendAnswer<stage::JsonValue> check_backend_response(const HttpReply& reply);

}  // namespace app
