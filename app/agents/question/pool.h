// One question to whichever of the user's accounts can answer it: one after another, the best first.
#pragma once

#include "agents/question/one_shot.h"

namespace app {

struct ChosenAccounts {
    std::vector<CliAccount> accounts;  // in the order to try, never empty
    RuntimeModelSelection selection;
};
// By that selection, else the stored one. `strict`: only accounts that it names, unless it says "auto";
// otherwise it only says who comes first. May ask the agents for their state, so it can take seconds.
stage::Result<ChosenAccounts, std::string> choose_cli_accounts(
    std::optional<RuntimeModelSelection> selection = {}, bool strict = false);
std::string resolve_account_model(const CliAccount& account, const RuntimeModelSelection& selection,
                                  std::string_view claude_model);

// What a run showed about its account. Failures are nobody's business.
void mark_cli_account_limited(const std::string& id, const std::string& note);
void mark_cli_account_working(const std::string& id);

struct PoolWording {
    std::string_view all_failed = "등록된 CLI 계정이 모두 한도에 도달했거나 실행에 실패했어요.\n{}";
    bool names_agent = false;  // failures by agent and account, not by the account's label
};
struct PoolAnswer {
    stage::Result<stage::JsonValue, std::string> value;
    AiUsage usage = {};            // of the run that answered
    std::string via = "CLI Pool";  // who that was
};
// Waits, perhaps for minutes. Accounts without a model of their own get the job's, where it is Claude's.
PoolAnswer run_cli_account_pool(const OneShotJob& job, const PoolWording& wording = {});

}  // namespace app
