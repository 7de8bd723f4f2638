// Asks the person's own Claude, without choosing an account or trying another.
#pragma once

#include "agents/question/one_shot.h"

namespace app {

AgentAnswer run_claude_code_cli_json(const std::string& program, OneShotJob job, AiUsage& usage);
// Without a schema, the result is {"answer": text}, and `on_text` is called as it grows.
AgentAnswer run_claude_stream_answer(const std::string& program, OneShotJob job,
                                     const std::function<void(std::string_view)>& on_text, AiUsage& usage);
// Stricter than the reader that is used for accounts.
AgentAnswer read_claude_code_answer(const AgentRun& run, AiUsage& usage);

}  // namespace app
