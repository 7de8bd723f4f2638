// Agents log in by themselves, in a terminal that is opened here.
#pragma once

#include "agents/accounts/accounts.h"

namespace app {

// For a shell. Errors are for people.
std::string cli_login_line(const CliAccount& account, const std::filesystem::path& program);
// Doesn't wait for the terminal, which outlives this program.
stage::Result<void, std::string> open_cli_login_terminal(const CliAccount& account);

}  // namespace app
