// One question to the person's own Claude, without accounts and without a second try.
#pragma once

#include "agents/question/one_shot.h"

namespace app {

AgentAnswer run_claude_code_cli_json(const std::string& program, OneShotJob job, AiUsage& usage);
// Without a schema: {"answer": text}, which `on_text` sees grow.
AgentAnswer run_claude_stream_answer(const std::string& program, OneShotJob job,
                                     const std::function<void(std::string_view)>& on_text, AiUsage& usage);
// What it printed, read more strictly than among accounts.
AgentAnswer read_claude_code_answer(const AgentRun& run, AiUsage& usage);

}  // namespace app
