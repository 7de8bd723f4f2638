// Asks the user's accounts one after another, the best first, until one can answer.
#pragma once

#include "agents/question/one_shot.h"

namespace app {

struct ChosenAccounts {
    std::vector<CliAccount> accounts;  // never empty; in the order in which they are tried
    RuntimeModelSelection selection;
};
// Uses the given selection or else the stored one. If `strict` is set, only accounts that it names are used,
// unless it is "auto"; otherwise it only decides which come first. This may ask the agents for their state,
// which takes seconds.
stage::Result<ChosenAccounts, std::string> choose_cli_accounts(
    std::optional<RuntimeModelSelection> selection = {}, bool strict = false);
std::string resolve_account_model(const CliAccount& account, const RuntimeModelSelection& selection,
                                  std::string_view claude_model);

// Record what a run showed about its account. Errors are ignored.
void mark_cli_account_limited(const std::string& id, const std::string& note);
void mark_cli_account_working(const std::string& id);

struct PoolWording {
    std::string_view all_failed = "등록된 CLI 계정이 모두 한도에 도달했거나 실행에 실패했어요.\n{}";
    bool names_agent = false;  // lists failures by agent and account instead of the account's label
};
struct PoolAnswer {
    stage::Result<stage::JsonValue, std::string> value;
    AiUsage usage = {};            // of the run that answered
    std::string via = "CLI Pool";  // who answered
};
// May take minutes. Accounts without their own model use the job's if it is one of Claude's.
PoolAnswer run_cli_account_pool(const OneShotJob& job, const PoolWording& wording = {});

}  // namespace app
