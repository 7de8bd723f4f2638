// What the readers of all formats share.
#pragma once

#include <initializer_list>

#include "agent_chat/lines.h"

namespace app {

// A member of a member; null where there is none.
const stage::JsonValue& inside(const stage::JsonValue& value, std::initializer_list<std::string_view> path);
const std::string* text_at(const stage::JsonValue& value, std::initializer_list<std::string_view> path);
// Empty when it isn't a text.
std::string text_or_empty(const stage::JsonValue& value, std::initializer_list<std::string_view> path);
bool says(const stage::JsonValue& value, std::initializer_list<std::string_view> path, std::string_view text);
// Empty when it isn't a list.
const stage::JsonValue::Array& list_at(const stage::JsonValue& value,
                                       std::initializer_list<std::string_view> path);

void emit_text_delta(AgentStreamState& state, std::string text);
void emit_thinking_delta(AgentStreamState& state, std::string text);
void emit_thinking_tokens(AgentStreamState& state, const stage::JsonValue& tokens);
void emit_tool_call(AgentStreamState& state, std::string id, std::string_view name, stage::JsonValue args);
void emit_tool_done(AgentStreamState& state, std::string id, bool ok, ToolContent content);
// `cached` is what the agent calls the tokens that it knew already.
void keep_usage(AgentStreamState& state, const stage::JsonValue& usage, std::string_view cached);

constexpr std::string_view tool_failed = "도구 실행에 실패했어요";

void read_claude_line(AgentStreamState& state, const stage::JsonValue& line);
void read_codex_line(AgentStreamState& state, const stage::JsonValue& line);
void read_agy_line(AgentStreamState& state, const stage::JsonValue& line);

}  // namespace app
