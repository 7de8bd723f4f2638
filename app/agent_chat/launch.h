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

// Returns when the agent has ended with all that it started. A stopped run is no failure.
stage::Result<void, std::string> launch_agent_cli(AgentStreamState& state, const AgentCommand& command,
                                                  std::string_view provider, const RunKey& run);

}  // namespace app
