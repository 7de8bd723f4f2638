// What an agent is told with a turn.
#pragma once

#include "agent_chat/request.h"

namespace app {

// Asks to open the attached pictures first. Empty without any.
std::string agent_image_instruction(const SendRequest& request);
// The turn itself; for an agent that doesn't remember the conversation with what was said before.
std::string agent_prompt_body(const SendRequest& request, bool is_resumed);
// The same behind the guidelines, for agents that have no other place for them.
std::string agent_prompt_with_guidelines(const SendRequest& request, bool is_resumed);

}  // namespace app
