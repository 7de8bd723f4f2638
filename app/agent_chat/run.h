// One turn of a conversation, from the account that is tried first to the last event.
#pragma once

#include "agent_chat/events.h"
#include "agent_chat/request.h"

namespace app {

struct AgentChatRun {
    App& app;
    SendRequest request;
    std::optional<ChatEventStore> store = {};
    uint64_t serial = 0;  // in the registry
};

// Takes as long as the agent does. Whatever happens, "done" is the last event; then the registry forgets it.
void run_agent_chat(AgentChatRun run);

}  // namespace app
