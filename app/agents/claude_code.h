// One question to the person's own Claude, without accounts and without a second try.
#pragma once

#include "agents/one_shot.h"

namespace app {

AgentAnswer run_claude_code_cli_json(const std::string& program, OneShotJob job, AiUsage& usage);
// What it printed, read more strictly than among accounts.
AgentAnswer read_claude_code_answer(const AgentRun& run, AiUsage& usage);

}  // namespace app
