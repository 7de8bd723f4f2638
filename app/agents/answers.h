// What one-shot agents print, read as answers.
#pragma once

#include "agents/one_shot.h"

namespace app {

// The whole text, else its last line that is an object: agents like to talk before.
std::optional<stage::JsonValue> parse_cli_json_output(std::string_view text);
// The same, or what stands between the first "{" and the last "}" of a text around it.
std::optional<stage::JsonValue> parse_json_answer(std::string_view text);
void parse_claude_cli_usage(const stage::JsonValue& result, AiUsage& usage);

// A member at the end of a path, where it has that type; otherwise null.
template <class T>
const T* json_member_of(const stage::JsonValue& value, std::initializer_list<std::string_view> path) {
    const stage::JsonValue* at = &value;
    for (std::string_view name : path) {
        if (!(at = at->find(name))) return nullptr;
    }
    return at->get<T>();
}
inline std::string_view text_or(const std::string* text, std::string_view otherwise) {
    return text ? std::string_view(*text) : otherwise;
}
// A whole number that fits; otherwise `fallback`.
int64_t json_count(const stage::JsonValue& value, std::initializer_list<std::string_view> path,
                   int64_t fallback = 0);

AgentAnswer read_claude_answer(const AgentRun& run, std::string_view model, AiUsage& usage);
AgentAnswer read_agy_answer(const AgentRun& run, std::string_view model, AiUsage& usage);
AgentAnswer read_gemini_answer(const AgentRun& run, std::string_view model, AiUsage& usage);
AgentAnswer read_codex_answer(const AgentRun& run, std::string_view model, AiUsage& usage);

}  // namespace app
