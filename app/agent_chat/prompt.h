// Builds the text that an agent gets for a turn.
#pragma once

#include "agent_chat/request.h"

namespace app {

// Asks the agent to open the attached pictures first. Empty if there are none.
std::string agent_image_instruction(const SendRequest& request);
// The turn itself. If the agent doesn't remember the conversation, earlier turns are added.
std::string agent_prompt_body(const SendRequest& request, bool is_resumed);
// Puts the guidelines in front, for agents that accept them nowhere else.
std::string agent_prompt_with_guidelines(const SendRequest& request, bool is_resumed);

}  // namespace app
