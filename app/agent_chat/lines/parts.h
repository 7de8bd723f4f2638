// Shared by the readers of all formats.
#pragma once

#include "agent_chat/lines/lines.h"
#include "base/json/member.h"

namespace app {

void emit_text_delta(AgentStreamState& state, std::string_view text);
void emit_thinking_delta(AgentStreamState& state, std::string_view text);
void emit_thinking_tokens(AgentStreamState& state, const stage::JsonValue& tokens);
void emit_tool_call(AgentStreamState& state, std::string_view id, std::string_view name,
                    stage::JsonValue args);
void emit_tool_done(AgentStreamState& state, std::string_view id, bool ok, ToolContent content);
// `cached` is the agent's name for tokens that it read from its cache.
void keep_usage(AgentStreamState& state, const stage::JsonValue& usage, std::string_view cached);

constexpr std::string_view tool_failed = "도구 실행에 실패했어요";

void read_claude_line(AgentStreamState& state, const stage::JsonValue& line);
void read_codex_line(AgentStreamState& state, const stage::JsonValue& line);
void read_agy_line(AgentStreamState& state, const stage::JsonValue& line);

}  // namespace app
