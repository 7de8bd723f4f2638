// Logs in to the product's own service and out again. Errors are texts for users.
#pragma once

#include "backend/session.h"

namespace app {

// Returns the user's name as the service spells it.
BackendAnswer<std::string> log_in_to_backend(App& app, std::string_view username, std::string_view password);
BackendAnswer<void> log_out_of_backend(App& app);

struct BackendStatus {
    std::optional<std::string> username;  // nothing if logged out
    std::string api_url;
};
constexpr auto json_record(BackendStatus*) {
    using S = BackendStatus;
    using stage::json_member, stage::Required;
    return stage::json_members("BackendStatus", json_member<&S::username>("username", Required),
                               json_member<&S::api_url>("api_url", Required));
}
BackendAnswer<BackendStatus> backend_status(App& app);

// Returns the address that was stored. An empty one means the program's default.
BackendAnswer<std::string> set_backend_url(std::string_view url);

}  // namespace app
