// Special rules for the program `agy`, in single questions and in conversations.
#pragma once

#include <span>

#include "agents/command.h"

namespace app {

// The name of our tool server in the settings of all agents.
inline constexpr std::string_view editor_server = "mivex-editor";

// Returns a text for "--settings". The agent may use our tools except the denied ones ("*" denies all), read
// files, and nothing else. Other tool servers of the account are denied too.
std::string agy_settings(const CliAccount& account, std::span<const std::string_view> denied_tools);

// `model` must come from `agy_model_for_effort`.
void add_agy_model(AgentCommand& command, std::string_view model, std::string_view effort);

// Must be the last argument. If the prompt is too long for one, it is put into a file in the command's
// folder.
void add_agy_prompt(AgentCommand& command, std::string prompt);

}  // namespace app
