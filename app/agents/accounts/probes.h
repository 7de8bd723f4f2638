// Asks the agents how each account stands: logged in, as whom, with which plan, how much is left.
#pragma once

#include "agents/accounts/accounts.h"

namespace app {

// Every account after another, which takes seconds. What others changed meanwhile stays.
stage::Result<AccountsStore, std::string> probe_cli_accounts();

// What pages and tools see of the accounts. Asks the agents when `refresh` says so or one was never asked.
struct CliPrograms {
    std::optional<std::string> claude = {}, gemini = {}, codex = {};
    bool operator==(const CliPrograms&) const = default;
};
struct AccountsReply {
    std::vector<CliAccount> accounts;
    CliPrograms clis;
    RuntimeModelSelection selection;
    std::vector<RuntimeModelSelection> effort_preferences;
};
constexpr auto json_record(CliPrograms*) {
    return stage::json_members("CliPrograms",
                               stage::json_member<&CliPrograms::claude>(
                                   "claude", stage::Always, stage::or_null<stage::json_form<std::string>>),
                               stage::json_member<&CliPrograms::gemini>(
                                   "gemini", stage::Always, stage::or_null<stage::json_form<std::string>>),
                               stage::json_member<&CliPrograms::codex>(
                                   "codex", stage::Always, stage::or_null<stage::json_form<std::string>>));
}
constexpr auto json_record(AccountsReply*) {
    return stage::json_members(
        "AccountsReply", stage::json_member<&AccountsReply::accounts>("accounts", stage::Required),
        stage::json_member<&AccountsReply::clis>("clis", stage::Required),
        stage::json_member<&AccountsReply::selection>("selection", stage::Required),
        stage::json_member<&AccountsReply::effort_preferences>("effort_preferences", stage::Required));
}

stage::Result<AccountsReply, std::string> cli_accounts_snapshot(bool refresh);

// ---- What each agent's words mean for its account

void read_claude_status(CliAccount& account, std::string_view output);
// `login_file` is the agent's own record of its login.
void read_codex_status(CliAccount& account, bool succeeded, std::string_view output,
                       std::string_view login_file);
void read_agy_status(CliAccount& account, bool succeeded, std::string_view output);
void read_agy_usage(CliAccount& account, std::string_view output);

}  // namespace app
