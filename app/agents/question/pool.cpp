/*
 * Answers a question with the user's CLI accounts, trying them in order of rank until one returns
 * JSON. The choice loads the stored accounts, drops those that can't be used and sorts the rest;
 * the loop then settles the model and effort for each account and runs its program. What a run
 * shows is written back to the store, so that the next choice can take it into account. A failure
 * doesn't end the loop, but its text is kept for the message that is returned if nobody answers.
 */
#include "agents/question/pool.h"

#include <algorithm>

#include "agents/accounts/probes.h"
#include "agents/providers.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "command/page_requests.h"

namespace app {

using namespace stage;

// ---- Choosing accounts

constexpr std::string_view no_such_account =
    "선택한 모델을 실행할 계정이 없습니다. 계정 연결을 확인하거나 자동 계정 풀을 선택하세요.";
constexpr std::string_view no_account =
    "사용 가능한 CLI 계정이 없어요. 왼쪽 [Accounts] 메뉴에서 Claude · Gemini(AGY) · GPT(Codex) 계정을 "
    "연결해 주세요.";

Result<ChosenAccounts, std::string> choose_cli_accounts(std::optional<RuntimeModelSelection> wanted,
                                                        bool strict) {
    AccountsStore store = TRY(load_cli_accounts());
    // The selection is taken out of the store here, before a probe may replace the store below.
    RuntimeModelSelection selection = wanted ? *std::move(wanted) : *store.selection;
    const bool is_filtered = strict && selection.provider != "auto";
    // A time of 0 means that the account's state was never recorded. One account with a time is
    // enough to skip the slow probe, and so is a strict choice.
    const auto was_asked = [](const CliAccount& account) { return account.updated_at != 0; };
    if (!is_filtered && std::ranges::none_of(store.accounts, was_asked)) store = TRY(probe_cli_accounts());

    // Paused accounts and those whose program isn't found are dropped even if the selection names
    // them. Accounts that merely weren't selected go only when filtering.
    std::erase_if(store.accounts, [&](const CliAccount& account) {
        const bool is_wanted = account.provider == selection.provider || selection.names(account);
        return (is_filtered && !is_wanted) || account.paused || !find_agent_cli(account.provider);
    });
    if (store.accounts.empty()) {
        return fail(std::string(is_filtered ? no_such_account : no_account));
    }
    std::optional<std::string_view> id, provider;
    // Cuts off the 8 characters of "account:", so "account:ab" gives "ab". Both views point into
    // the selection, which therefore must not be moved before the sorting is done.
    if (selection.provider.starts_with("account:")) id = std::string_view(selection.provider).substr(8);
    if (find_agent_provider(selection.provider)) provider = selection.provider;
    // Accounts of equal rank keep the order that they have in the store.
    std::ranges::stable_sort(store.accounts, {},
                             [&](const CliAccount& account) { return account_rank(account, id, provider); });
    return ChosenAccounts{std::move(store.accounts), std::move(selection)};
}

// The selected model applies only to the accounts that the selection names, as another provider
// wouldn't know it. Next comes the account's own model, then a default by provider. A Codex
// account without any model gets an empty string and never the Claude model.
std::string resolve_account_model(const CliAccount& account, const RuntimeModelSelection& selection,
                                  std::string_view claude_model) {
    const bool is_selected = selection.provider == account.provider || selection.names(account);
    if (is_selected && !selection.model.empty()) return selection.model;
    if (!account.model.empty()) return account.model;
    if (account.provider == "claude") return std::string(claude_model);
    return std::string(account.provider == "gemini" ? default_gemini_model : "");
}

// ---- Recording results

void mark_cli_account_limited(const std::string& id, const std::string& note) {
    (void)change_cli_accounts([&](AccountsStore& store) -> Result<void, std::string> {
        // Looks the account up again inside the change, as it may have been removed while the
        // agent ran.
        if (CliAccount* account = store.find(id)) {
            account->limit_reached = true;
            account->remaining_pct = 0;
            account->status_note = note;
            account->updated_at = int64_t(unix_time_ms());
        }
        return {};
    });
}

void mark_cli_account_working(const std::string& id) {
    (void)change_cli_accounts([&](AccountsStore& store) -> Result<void, std::string> {
        CliAccount* account = store.find(id);
        // An account that is already known to work is left as it is, including its time.
        if (account && (account->limit_reached || !account->logged_in)) {
            account->logged_in = true;
            account->limit_reached = false;
            account->updated_at = int64_t(unix_time_ms());
        }
        return {};
    });
}

// ---- Asking

PoolAnswer run_cli_account_pool(const OneShotJob& job, const PoolWording& wording) {
    const auto chosen = choose_cli_accounts();
    if (!chosen) return {fail(chosen.error())};
    std::string failures;
    for (const CliAccount& account : chosen->accounts) {
        // The program may have disappeared since the choice. Such an account is passed over
        // without an entry among the failures.
        const auto program = find_agent_cli(account.provider);
        if (!program) continue;
        // Each account gets a fresh copy, so the model and effort set for one don't carry over to
        // the next.
        OneShotJob own = job;
        own.model = resolve_account_model(account, chosen->selection, job.model);
        if (!chosen->selection.effort.empty()) own.effort = chosen->selection.effort;
        const std::string via = fill("{} ({})", provider_name(account.provider),
                                     account.email.empty() ? account.label : account.email);
        // Starts at zero for each account, so the usage of failed runs isn't part of the answer.
        AiUsage usage;
        AgentAnswer answer = run_cli_json(account, *program, own, usage);
        if (answer) {
            mark_cli_account_working(account.id);
            return {std::move(answer), std::move(usage), via};
        }
        // Only errors that read like a limit change the account's record. Others, such as a failed
        // start, are just listed.
        if (const auto note = detect_cli_limit_message(answer.error()))
            mark_cli_account_limited(account.id, *note);
        failures += fill("{}[{}] {}", failures.empty() ? "" : "\n", wording.names_agent ? via : account.label,
                         truncate_chars(answer.error(), 220));
    }
    return {fail(fill(wording.all_failed, failures))};
}

}  // namespace app
