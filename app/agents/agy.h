// What is peculiar to the program `agy`, in single questions and in conversations.
#pragma once

#include <span>

#include "agents/command.h"

namespace app {

// The name of our tool server in all agents' settings.
inline constexpr std::string_view editor_server = "mivex-editor";

// A text for "--settings": it may use our tools but for the denied ones ("*": all), read files, and nothing
// else. It reads which other tool servers the account has.
std::string agy_settings(const CliAccount& account, std::span<const std::string_view> denied_tools);

// `model` comes from `agy_model_for_effort`.
void add_agy_model(AgentCommand& command, std::string_view model, std::string_view effort);

// The last argument. What is too long for one goes into a file in the command's folder.
void add_agy_prompt(AgentCommand& command, std::string prompt);

}  // namespace app
