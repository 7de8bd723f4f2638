// Runs one turn of a conversation, from choosing an account to the last event.
#pragma once

#include "agent_chat/events.h"
#include "agent_chat/request.h"

namespace app {

// Limits what an agent may add to its conversation. One that prints without end would fill the disk, and then
// the page that shows it.
struct ChatBudget {
    size_t text = 2 << 20;        // texts and thoughts; this is hours of writing without a pause
    size_t words = 64 << 20;      // including tools and their results
    size_t pictures = 256 << 20;  // hundreds of them
};

struct AgentChatRun {
    App& app;
    SendRequest request;
    std::optional<ChatEventStore> store = {};
    uint64_t serial = 0;  // in the registry
    ChatBudget budget = {};
};

// Returns when the agent is done. Whatever happens, "done" is the last event; then the run is removed from
// the registry.
void run_agent_chat(AgentChatRun run);

}  // namespace app
