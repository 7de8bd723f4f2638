// The user's accounts with command-line agents, and the selection that the program uses. They are stored in
// one small file.
#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>

#include "base/json/record.h"

namespace app {

struct CliAccount {
    std::string id = {}, provider = {}, label = {};
    bool is_system = false;        // uses the person's own login, without a separate folder
    std::string profile_dir = {};  // where the agent keeps this login
    std::string model = {};        // empty: use the provider's default
    bool used_first = false, paused = false;
    // Found by the last check or run.
    bool logged_in = false;
    std::string email = {}, plan = {};
    std::optional<uint8_t> remaining_pct = {};
    bool limit_reached = false;
    std::string status_note = {};
    int64_t updated_at = 0;  // milliseconds since 1970; 0: never checked

    bool operator==(const CliAccount&) const = default;
};

struct RuntimeModelSelection {
    std::string provider;  // a provider's ID, "auto", or "account:" and an account's ID
    std::string model;     // may be "default"
    std::string effort;

    bool operator==(const RuntimeModelSelection&) const = default;
    bool names(const CliAccount& account) const;  // exactly this account
};

struct AccountsStore {
    std::vector<CliAccount> accounts = {};
    std::optional<RuntimeModelSelection> selection = {};
    // the last choice for each model, oldest first
    std::vector<RuntimeModelSelection> effort_preferences = {};

    bool operator==(const AccountsStore&) const = default;
    CliAccount* find(std::string_view id);
};

constexpr auto json_record(CliAccount*) {
    return stage::json_members(
               "CliAccount", stage::json_member<&CliAccount::id>("id", stage::Required),
               stage::json_member<&CliAccount::provider>("provider", stage::Required),
               stage::json_member<&CliAccount::label>("label", stage::Required),
               stage::json_member<&CliAccount::is_system>("is_system", stage::Required),
               stage::json_member<&CliAccount::profile_dir>("profile_dir", stage::Required),
               stage::json_member<&CliAccount::model>("model", stage::Required),
               stage::json_member<&CliAccount::used_first>("used_first", stage::Required),
               stage::json_member<&CliAccount::paused>("paused", stage::Required),
               stage::json_member<&CliAccount::logged_in>("logged_in", stage::Required),
               stage::json_member<&CliAccount::email>("email", stage::Required),
               stage::json_member<&CliAccount::plan>("plan", stage::Required),
               stage::json_member<&CliAccount::remaining_pct>("remaining_pct", stage::Always,
                                                              stage::or_null<stage::json_form<uint8_t>>),
               stage::json_member<&CliAccount::limit_reached>("limit_reached", stage::Required),
               stage::json_member<&CliAccount::status_note>("status_note", stage::Required),
               stage::json_member<&CliAccount::updated_at>("updated_at", stage::Required))
        .pass_over();
}
constexpr auto json_record(RuntimeModelSelection*) {
    return stage::json_members(
               "RuntimeModelSelection",
               stage::json_member<&RuntimeModelSelection::provider>("provider", stage::Required),
               stage::json_member<&RuntimeModelSelection::model>("model", stage::Required),
               stage::json_member<&RuntimeModelSelection::effort>("effort", stage::Required))
        .pass_over();
}

// Returns an empty store if there is no file. A damaged file is renamed, and whole accounts in it are kept.
stage::Result<AccountsStore, std::string> load_accounts_file(const std::filesystem::path& path);
stage::Result<void, std::string> save_accounts_file(const std::filesystem::path& path,
                                                    const AccountsStore& store);
// Adds the person's own logins for installed agents, and a first selection.
void normalize_accounts(AccountsStore& store);

// All changes to the file go through this function, which reads, repairs, changes and writes it under a lock.
// If the change fails, nothing is written. Never call it while an agent is running.
using AccountsChange = std::function<stage::Result<void, std::string>(AccountsStore&)>;
stage::Result<AccountsStore, std::string> change_cli_accounts(const AccountsChange& change);
stage::Result<AccountsStore, std::string> load_cli_accounts();

// The order in which accounts are tried, from 0: first the preferred ones, then those that work.
int account_rank(const CliAccount& account, std::optional<std::string_view> preferred_id,
                 std::optional<std::string_view> preferred_provider);

}  // namespace app
