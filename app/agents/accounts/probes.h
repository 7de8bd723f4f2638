// Asks the agents about their accounts: whether and as whom they are logged in, their plan, and what is left
// of it.
#pragma once

#include "agents/accounts/accounts.h"

namespace app {

// Asks one account after another, which takes seconds. Changes that others make meanwhile are kept.
stage::Result<AccountsStore, std::string> probe_cli_accounts();

// The accounts as pages and tools see them. Asks the agents first if `refresh` is set or one was never asked.
struct CliPrograms {
    std::optional<std::string> claude = {}, gemini = {}, codex = {};
    bool operator==(const CliPrograms&) const = default;
};
struct RuntimeModel {
    std::string provider, id, name;
    bool operator==(const RuntimeModel&) const = default;
};
constexpr auto json_record(RuntimeModel*) {
    return stage::json_members("RuntimeModel",
                               stage::json_member<&RuntimeModel::provider>("provider", stage::Required),
                               stage::json_member<&RuntimeModel::id>("id", stage::Required),
                               stage::json_member<&RuntimeModel::name>("name", stage::Required));
}
struct AccountsReply {
    std::vector<CliAccount> accounts;
    CliPrograms clis;
    RuntimeModelSelection selection;
    std::vector<RuntimeModelSelection> effort_preferences;
    std::vector<RuntimeModel> models;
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
        stage::json_member<&AccountsReply::effort_preferences>("effort_preferences", stage::Required),
        stage::json_member<&AccountsReply::models>("models", stage::Required));
}

stage::Result<AccountsReply, std::string> cli_accounts_snapshot(bool refresh);

// ---- Reading the agents' output

void read_claude_status(CliAccount& account, std::string_view output);
// `login_file` is the text of the file in which the agent stores its login.
void read_codex_status(CliAccount& account, bool succeeded, std::string_view output,
                       std::string_view login_file);
void read_agy_status(CliAccount& account, bool succeeded, std::string_view output);
void read_agy_usage(CliAccount& account, std::string_view output);

}  // namespace app
