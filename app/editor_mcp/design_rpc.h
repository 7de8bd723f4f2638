// What agents reach at the design canvas: calls are checked here and carried out by its page.
#pragma once

#include "command/command.h"

namespace app {

// None for messages that want no answer. `session` is the conversation's, null without one.
std::optional<stage::JsonValue> design_mcp_handle_request(App& app, const stage::JsonValue& request,
                                                          const stage::JsonValue& session);

}  // namespace app
