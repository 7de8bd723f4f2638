// Reads answers from the output of agents.
#pragma once

#include "agents/question/one_shot.h"
#include "base/json/member.h"

namespace app {

// Reads the whole text, or else its last line that is an object, as agents often say something first.
std::optional<stage::JsonValue> parse_cli_json_output(std::string_view text);
// Also accepts everything between the first "{" and the last "}".
std::optional<stage::JsonValue> parse_json_answer(std::string_view text);
void parse_claude_cli_usage(const stage::JsonValue& result, AiUsage& usage);

AgentAnswer read_claude_answer(const AgentRun& run, std::string_view model, AiUsage& usage);
AgentAnswer read_agy_answer(const AgentRun& run, std::string_view model, AiUsage& usage);
AgentAnswer read_gemini_answer(const AgentRun& run, std::string_view model, AiUsage& usage);
AgentAnswer read_codex_answer(const AgentRun& run, std::string_view model, AiUsage& usage);

}  // namespace app
