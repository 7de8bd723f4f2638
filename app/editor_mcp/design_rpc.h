// The agents' access to the design canvas. Calls are checked here and carried out by its page.
#pragma once

#include "command/command.h"

namespace app {

// Returns nothing for messages that need no answer. `session` is the conversation's, or null.
std::optional<stage::JsonValue> design_mcp_handle_request(App& app, const stage::JsonValue& request,
                                                          const stage::JsonValue& session);

}  // namespace app
