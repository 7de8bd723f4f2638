#include "agents/accounts/accounts.h"

#include <algorithm>
#include <cstdio>
#include <mutex>

#include "agents/providers.h"
#include "base/files.h"
#include "base/json/member.h"
#include "base/message.h"
#include "system/settings_file.h"
#include "system/tools.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

constexpr auto json_record(AccountsStore*) {
    return json_members("AccountsStore", json_member<&AccountsStore::accounts>("accounts", Required),
                        json_member<&AccountsStore::selection>("selection", Always,
                                                               or_null<json_form<RuntimeModelSelection>>),
                        json_member<&AccountsStore::effort_preferences>("effort_preferences", Sparse))
        .pass_over();
}

bool RuntimeModelSelection::names(const CliAccount& account) const {
    return provider.starts_with("account:") && std::string_view(provider).substr(8) == account.id;
}

CliAccount* AccountsStore::find(std::string_view id) {
    const auto found = std::ranges::find(accounts, id, &CliAccount::id);
    return found == accounts.end() ? nullptr : &*found;
}

// ---- The file

namespace {

Result<AccountsStore, std::string> read_store(std::string_view text) {
    const auto tree = scan_json(text);
    if (!tree) return fail(message_at(tree.error().message, json_place(text, tree.error().end)));
    auto store = read_json<AccountsStore>(*tree, 0, JsonDialect::File);
    if (!store) return fail(message_at(store.error().message, json_place(text, store.error().end)));
    return *std::move(store);
}

// Returns all parts of a damaged file that are whole.
AccountsStore readable_store(std::string_view text) {
    const JsonValue value = readable_json(text);
    const auto take = [&](const JsonValue& part, auto& list) {
        const std::string text = json_text(part);
        const auto tree = *scan_json(text);
        using Row = std::remove_cvref_t<decltype(list)>::value_type;
        if (auto row = read_json<Row>(tree, 0, JsonDialect::File)) list.push_back(*std::move(row));
    };
    AccountsStore store;
    for (const JsonValue& account : list_at(value, {"accounts"})) take(account, store.accounts);
    for (const JsonValue& choice : list_at(value, {"effort_preferences"})) {
        take(choice, store.effort_preferences);
    }
    std::vector<RuntimeModelSelection> selection;
    take(json_at(value, {"selection"}), selection);
    if (!selection.empty()) store.selection = std::move(selection[0]);
    return store;
}

// Renames a damaged file, so that nothing the user has set up is lost.
Result<AccountsStore, std::string> set_aside(const fs::path& path, std::string_view text,
                                             std::string_view reason) {
    const fs::path backup = damaged_file_name(path);
    std::error_code error;
    if (fs::rename(path, backup, error); error) {
        return fail(fill("계정 목록이 깨져 있는데 옮겨 두지 못했어요: {}", error.message()));
    }
    const std::string note =
        fill("[accounts] 계정 목록을 해석하지 못해 {} 로 옮겼어요: {}\n", backup.native(), reason);
    std::fputs(note.c_str(), stderr);
    return readable_store(text);
}

}  // namespace

Result<AccountsStore, std::string> load_accounts_file(const fs::path& path) {
    std::error_code error;
    if (fs::status(path, error).type() == fs::file_type::not_found) return AccountsStore();
    make_private(path);
    const auto text = read_file(path);
    if (!text) return fail(fill("계정 목록을 읽지 못했어요: {}", text.error()));
    auto store = read_store(*text);
    return store ? store : set_aside(path, *text, store.error());
}

Result<void, std::string> save_accounts_file(const fs::path& path, const AccountsStore& store) {
    TRY(make_private_folder(path.parent_path()));
    JsonWriter out({.pretty = true});
    write_json(out, store);
    const auto done = write_file(path, out.take());
    if (!done) return fail(fill("계정 목록을 저장하지 못했어요: {}", done.error()));
    make_private(path);
    return {};
}

// ---- Repairing it

namespace {

std::string system_id(const AgentProvider& provider) {
    return fill("sys-{}", provider.id);
}

// The effort is chosen separately from the model.
void strip_efforts(AccountsStore& store) {
    for (CliAccount& account : store.accounts) {
        if (account.provider == "gemini") account.model = strip_effort_suffix(account.model);
    }
    const auto strip = [&](RuntimeModelSelection& selection) {
        const bool is_gemini = selection.provider == "gemini" ||
                               std::ranges::any_of(store.accounts, [&](const CliAccount& account) {
                                   return account.provider == "gemini" && selection.names(account);
                               });
        if (is_gemini) selection.model = strip_effort_suffix(selection.model);
    };
    if (store.selection) strip(*store.selection);
    for (RuntimeModelSelection& preference : store.effort_preferences) strip(preference);
}

RuntimeModelSelection without_agents() {
    return {"codex", "default", "high"};
}
RuntimeModelSelection first_selection() {
    if (find_agent_cli("gemini")) return {"gemini", std::string(default_gemini_model), "high"};
    if (find_agent_cli("claude")) return {"claude", std::string(default_claude_model), "high"};
    return without_agents();
}
// Many install an agent only after the program has asked for one.
bool is_still_without_agents(const AccountsStore& store) {
    return store.selection == without_agents() &&
           std::ranges::find(store.accounts, "codex", &CliAccount::provider) == store.accounts.end();
}

}  // namespace

void normalize_accounts(AccountsStore& store) {
    strip_efforts(store);
    if (!store.selection || is_still_without_agents(store)) store.selection = first_selection();
    for (const AgentProvider& provider : agent_providers) {
        if (store.find(system_id(provider)) || !find_agent_cli(provider.id)) continue;
        store.accounts.push_back({.id = system_id(provider),
                                  .provider = std::string(provider.id),
                                  .label = std::string(provider.system_label),
                                  .is_system = true,
                                  .used_first = provider.system_first});
    }
}

// ---- Access

Result<AccountsStore, std::string> change_cli_accounts(const AccountsChange& change) {
    // never destroyed, since threads may use it while the program ends
    static std::mutex& accounts_lock = *new std::mutex;
    const fs::path path = TRY(app_data_dir()) / "cli_accounts.json";
    std::lock_guard guard(accounts_lock);
    AccountsStore store = TRY(load_accounts_file(path));
    const AccountsStore before = store;
    normalize_accounts(store);
    if (change) TRY(change(store));
    if (store != before) TRY(save_accounts_file(path, store));
    return store;
}

Result<AccountsStore, std::string> load_cli_accounts() {
    return change_cli_accounts({});
}

int account_rank(const CliAccount& account, std::optional<std::string_view> preferred_id,
                 std::optional<std::string_view> preferred_provider) {
    const bool is_usable = account.logged_in && !account.limit_reached;
    const bool is_wanted = preferred_id == account.id, is_of_wanted = preferred_provider == account.provider;
    if (is_wanted && is_usable) return 0;
    if (is_of_wanted && is_usable) return account.used_first ? 1 : 2;
    if (is_usable) return account.used_first ? 3 : 4;
    if (is_wanted || is_of_wanted) return 5;
    return account.logged_in ? 6 : 7;
}

}  // namespace app
