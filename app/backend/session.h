// The product's own service: the saved login, and requests in its name. Errors are texts for users.
#pragma once

#include "backend/http.h"
#include "base/json/value.h"
#include "command/command.h"

namespace app {

template <class T>
using BackendAnswer = stage::Result<T, std::string>;

bool has_saved_backend_login();
// As the service gave it when the user logged in; none when nobody has.
BackendAnswer<std::optional<stage::JsonValue>> load_backend_session(App& app);
std::string backend_base_url();

// `path` begins with a slash and stands in the address as it is.
BackendAnswer<stage::JsonValue> call_backend_json(App& app, const std::string& method,
                                                  const std::string& path,
                                                  const std::optional<stage::JsonValue>& body = {});
// For bytes. Only good answers come back.
BackendAnswer<HttpReply> send_backend_request(App& app, const std::string& method, const std::string& path,
                                              std::string body = {}, HttpHeaders headers = {});
// What an answer says, or why it is none.
BackendAnswer<stage::JsonValue> check_backend_response(const HttpReply& reply);

}  // namespace app
