/*
 * Answers the pages' requests to list, add, change, remove, log in and select agent accounts.
 * Edits are made in a function passed to `change_cli_accounts`, which gets the store and returns
 * an error to refuse. Profile folders and login terminals are handled outside that function, in an
 * order that fits a failed change. Listing, updating, removing and selecting reply with a snapshot
 * of the accounts, so a page needs no second request. The table at the end ties command names to
 * functions.
 */
#include "agents/commands.h"

#include <algorithm>

#include "agents/accounts/login.h"
#include "agents/accounts/probes.h"
#include "agents/codex_models.h"
#include "agents/command.h"
#include "agents/providers.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "command/page_requests.h"
#include "system/tools.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

// An empty optional leaves that part of the account as it is. `clear_limit` acts only when it is
// true.
struct AccountUpdateArgs {
    std::string id;
    std::optional<std::string> label, model;
    std::optional<bool> used_first, paused, clear_limit;
};
constexpr auto json_record(AccountUpdateArgs*) {
    return json_members(
        "AccountUpdateArgs", json_member<&AccountUpdateArgs::id>("id", Required),
        json_member<&AccountUpdateArgs::label>("label", Sparse, or_null<json_form<std::string>>),
        json_member<&AccountUpdateArgs::model>("model", Sparse, or_null<json_form<std::string>>),
        json_member<&AccountUpdateArgs::used_first>("usedFirst", Sparse, or_null<json_form<bool>>),
        json_member<&AccountUpdateArgs::paused>("paused", Sparse, or_null<json_form<bool>>),
        json_member<&AccountUpdateArgs::clear_limit>("clearLimit", Sparse, or_null<json_form<bool>>));
}

constexpr std::string_view unknown_account = "계정을 찾을 수 없어요";

std::string trimmed(std::string_view text) {
    return std::string(trim_white_space(text));
}

Answer<AccountsReply> cli_accounts_list(Caller&, const std::optional<bool>& refresh) {
    return TRY(cli_accounts_snapshot(refresh.value_or(false)));
}

// ---- Add

Answer<CliAccount> cli_account_add(Caller&, const std::string& kind, const std::string& label,
                                   const std::optional<std::string>& model) {
    const AgentProvider* provider = find_agent_provider(kind);
    if (!provider) return fail(Refusal("지원하지 않는 CLI 종류예요 (claude · gemini · codex)"));
    // Checked before anything is created, so a refusal leaves neither a folder nor an account
    // behind.
    if (!find_agent_cli(provider->id)) {
        return fail(Refusal(fill("이 PC에 {} 실행 파일이 설치되어 있지 않아요", provider->name)));
    }
    // The id looks like "claude-1700000000000" and also names the profile folder, so it must stay
    // usable as a single file name.
    CliAccount account{.id = fill("{}-{}", provider->id, unix_time_ms()),
                       .provider = kind,
                       .label = trimmed(label),
                       .model = trimmed(model.value_or("")),
                       .plan = std::string(provider->name),
                       .status_note = "터미널에서 로그인을 완료한 뒤 [새로고침]을 눌러 주세요",
                       .updated_at = int64_t(unix_time_ms())};
    // `remove_profile` deletes only folders of exactly this form. If the layout changes here, it
    // has to change there too.
    account.profile_dir = TRY(app_data_dir()) / "cli_profiles" / account.id;
    TRY(make_private_folder(account.profile_dir));
    TRY(change_cli_accounts([&](AccountsStore& store) -> Result<void, std::string> {
        // The number is counted in the store that is being edited. With two Claude accounts
        // present, the new one gets "#3". `account` is captured by reference, so the reply carries
        // this label as well.
        if (account.label.empty()) {
            const auto count = std::ranges::count(store.accounts, account.provider, &CliAccount::provider);
            account.label = fill("{} 계정 #{}", provider->name, count + 1);
        }
        store.accounts.push_back(account);
        return {};
    }));
    // Comes last, because the login belongs to a stored account. If the terminal can't be opened,
    // the command fails but the account remains, and `cli_account_login` can try again.
    TRY(open_cli_login_terminal(account));
    return account;
}

// ---- Change

std::string remembered_effort(const AccountsStore& store, std::string_view provider, std::string_view model) {
    const auto same = [&](const RuntimeModelSelection& old) {
        return old.provider == provider && old.model == model;
    };
    const auto found = std::ranges::find_if(store.effort_preferences, same);
    // Without a remembered choice for this pair of provider and model, the effort is "high".
    return found == store.effort_preferences.end() ? "high" : found->effort;
}

// If the selection names exactly this account, it gets the new model too.
void set_model(AccountsStore& store, CliAccount& account, std::string model) {
    // Compares with the account's old model, so this must run before `account.model` changes
    // below. A selection of the same account with a different model is left alone.
    if (store.selection && store.selection->names(account) && store.selection->model == account.model) {
        store.selection->model = model;
        // The old effort belonged to the old model, so the one last remembered for the new model
        // is taken.
        store.selection->effort = remembered_effort(store, store.selection->provider, model);
    }
    account.model = std::move(model);
}

Result<void, std::string> update_account(AccountsStore& store, const AccountUpdateArgs& args) {
    CliAccount* account = store.find(args.id);
    // Returns before the first edit, so an unknown id changes nothing.
    if (!account) return fail(std::string(unknown_account));
    // Keeps at most one account first: the mark is taken from all accounts here and given to this
    // one below. A value of false only clears this account's own mark.
    if (args.used_first == true) {
        for (CliAccount& other : store.accounts) other.used_first = false;
    }
    // A blank label is ignored, so an account keeps its name. A blank model is accepted below and
    // stored as an empty text.
    if (args.label && !is_all_white_space(*args.label)) account->label = trimmed(*args.label);
    if (args.model) set_model(store, *account, trimmed(*args.model));
    account->used_first = args.used_first.value_or(account->used_first);
    account->paused = args.paused.value_or(account->paused);
    // Lets a person lift the limit by hand. The note is cleared along with it, whatever it said.
    if (args.clear_limit == true) {
        account->limit_reached = false;
        account->status_note.clear();
        account->updated_at = int64_t(unix_time_ms());
    }
    return {};
}

Answer<AccountsReply> cli_account_update(Caller&, const AccountUpdateArgs& args) {
    TRY(change_cli_accounts([&](AccountsStore& store) { return update_account(store, args); }));
    return TRY(cli_accounts_snapshot(false));
}

// ---- Remove

// Only removes a real folder directly within ours, since somebody may have edited the accounts' file.
void remove_profile(const CliAccount& account) {
    const fs::path folder = account.profile_dir, profiles = app_data_dir().value_or("") / "cli_profiles";
    const fs::path name = folder.filename();
    // With "cli_profiles/a/b" the name is "b", and "cli_profiles/b" differs, so nested folders are
    // refused. The names "", "." and ".." would pass that comparison but mean the profiles' folder
    // itself or the one above it.
    if (account.is_system || folder != profiles / name || name.empty() || name == "." || name == "..") return;
    std::error_code error;
    // `symlink_status` doesn't follow links, so a link to a folder elsewhere isn't a directory
    // here and stays.
    if (fs::is_directory(fs::symlink_status(folder, error))) fs::remove_all(folder, error);
}

Answer<AccountsReply> cli_account_remove(Caller&, const std::string& id) {
    CliAccount removed;
    TRY(change_cli_accounts([&](AccountsStore& store) -> Result<void, std::string> {
        CliAccount* account = store.find(id);
        if (!account) return fail(std::string(unknown_account));
        // Copied because erasing invalidates `account`, while the preferences and the folder still
        // need its data.
        removed = *account;
        std::erase_if(store.effort_preferences,
                      [&](const auto& preference) { return preference.names(removed); });
        // `account` points into the vector, so its distance from the start is the index to erase.
        store.accounts.erase(store.accounts.begin() + (account - store.accounts.data()));
        return {};
    }));
    // Runs only after the change succeeded. Otherwise a still listed account could lose its login.
    remove_profile(removed);
    return TRY(cli_accounts_snapshot(false));
}

// ---- Choosing what AI work uses

Answer<AccountsReply> cli_runtime_set_selection(Caller&, const RuntimeModelSelection& args) {
    // The effort must match a listed one exactly. Provider and model are only trimmed, not checked
    // against a list.
    if (std::ranges::find(all_efforts, args.effort) == std::end(all_efforts)) {
        return fail(Refusal("응답 강도를 다시 선택해 주세요."));
    }
    const RuntimeModelSelection chosen{trimmed(args.provider), trimmed(args.model), args.effort};
    TRY(change_cli_accounts([&](AccountsStore& store) -> Result<void, std::string> {
        // Keeps one entry for each pair of provider and model by removing the old one before
        // appending.
        const auto remember = [&](const RuntimeModelSelection& selection) {
            std::erase_if(store.effort_preferences, [&](const RuntimeModelSelection& old) {
                return old.provider == selection.provider && old.model == selection.model;
            });
            store.effort_preferences.push_back(selection);
        };
        // The previous selection goes first so that the new one wins if both name the same model.
        // Going from "low" to "max" on one model leaves only "max".
        if (store.selection) remember(*store.selection);
        remember(chosen);
        store.selection = chosen;
        return {};
    }));
    return TRY(cli_accounts_snapshot(false));
}

Answer<void> cli_account_login(Caller&, const std::string& id) {
    // This is a local copy for reading. It must outlive `account`, which points into it.
    AccountsStore store = TRY(load_cli_accounts());
    const CliAccount* account = store.find(id);
    if (!account) return fail(Refusal(unknown_account));
    TRY(open_cli_login_terminal(*account));
    return {};
}

Answer<std::vector<CodexModel>> cli_codex_models(Caller&, const std::string& id) {
    return TRY(query_codex_models(id));
}

// The texts after a function are the names of its arguments in a request, in order, so `kind`
// arrives as "provider". The two rows without texts take a whole record.
constexpr CommandRow rows[] = {
    row<cli_accounts_list, "refresh">("cli_accounts_list"),
    row<cli_account_add, "provider", "label", "model">("cli_account_add"),
    row<cli_account_login, "id">("cli_account_login"),
    row<cli_account_update>("cli_account_update"),
    row<cli_account_remove, "id">("cli_account_remove"),
    row<cli_codex_models, "id">("cli_codex_models"),
    row<cli_runtime_set_selection>("cli_runtime_set_selection"),
};

}  // namespace

const std::span<const CommandRow> agent_account_commands = rows;

}  // namespace app
