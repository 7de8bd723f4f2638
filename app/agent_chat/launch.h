// One attempt to get an answer from one agent.
#pragma once

#include "agent_chat/lines/lines.h"
#include "agents/command.h"
#include "agents/run_registry.h"

namespace app {

struct RunKey {
    AgentRunRegistry& runs;
    std::string id;
    uint64_t serial = 0;
    bool is_stopped() const { return runs.is_stopped(id, serial); }
};

// Returns once the agent and everything it started have ended. A stopped run isn't a failure.
stage::Result<void, std::string> launch_agent_cli(AgentStreamState& state, const AgentCommand& command,
                                                  std::string_view provider, const RunKey& run);

}  // namespace app
