// Builds the commands that start agents for conversations. They get the program's own tools and no others.
#pragma once

#include "agent_chat/request.h"
#include "agents/command.h"

namespace app {

struct AgentLaunch {
    const SendRequest& request;
    const CliAccount& account;
    std::filesystem::path program;
    std::string model, effort;  // the model may be empty
    std::filesystem::path workspace;
    std::string mcp_url;  // address of the program's tools; empty if the surface has none
    std::optional<std::string> resume = {};
};

// Only letters, digits, "_" and "-".
bool is_plain_id(std::string_view id);
// Also ensures that it can't be taken for an option.
bool is_session_id(std::string_view id);

stage::Result<AgentCommand, std::string> chat_command(const AgentLaunch& launch);

}  // namespace app
