// One turn of a conversation, from the account that is tried first to the last event.
#pragma once

#include "agent_chat/events.h"
#include "agent_chat/request.h"

namespace app {

// What an agent may still add to its conversation: one that prints without end would fill the disk, and then
// the page that shows it.
struct ChatBudget {
    size_t text = 2 << 20;        // texts and thoughts: hours of writing without a pause
    size_t words = 64 << 20;      // with tools and what they gave
    size_t pictures = 256 << 20;  // hundreds of them
};

struct AgentChatRun {
    App& app;
    SendRequest request;
    std::optional<ChatEventStore> store = {};
    uint64_t serial = 0;  // in the registry
    ChatBudget budget = {};
};

// Takes as long as the agent does. Whatever happens, "done" is the last event; then the registry forgets it.
void run_agent_chat(AgentChatRun run);

}  // namespace app
