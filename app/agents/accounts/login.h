// Opens a terminal in which agents log in by themselves.
#pragma once

#include "agents/accounts/accounts.h"

namespace app {

// Returns the command line for a shell. Errors are texts for users.
std::string cli_login_line(const CliAccount& account, const std::filesystem::path& program);
// Doesn't wait for the terminal, which may outlive this program.
stage::Result<void, std::string> open_cli_login_terminal(const CliAccount& account);

}  // namespace app
