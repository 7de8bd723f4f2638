/*
 * Turns one printed line of an agent into events. read_agent_line parses the line as JSON and
 * passes the value to the reader for the provider; readers look up members through inside and its
 * wrappers, where a missing or wrongly typed member becomes null or empty instead of an error.
 * What they find goes out through the emit functions, which call state.emit and, for texts and
 * tool calls, also mark state.got_output. One AgentStreamState is passed along for all lines of an
 * attempt, so lines must be read in the order they were printed.
 */
#include "agent_chat/lines.h"

#include "agent_chat/line_parts.h"
#include "agents/agy.h"
#include "base/message.h"
#include "base/unicode.h"

namespace app {

using namespace stage;
using Object = JsonValue::Object;
using Path = std::initializer_list<std::string_view>;

const JsonValue& inside(const JsonValue& value, Path path) {
    // Returned by reference, so it has to outlive the call; a local null would dangle.
    static const JsonValue none;
    const JsonValue* at = &value;
    for (std::string_view name : path) {
        // Stops at the first name that isn't found, so later names are never looked up in a null
        // pointer. An empty path gives the value itself.
        if (!(at = at->find(name))) return none;
    }
    return *at;
}
const std::string* text_at(const JsonValue& value, Path path) {
    return inside(value, path).get<std::string>();
}
std::string text_or_empty(const JsonValue& value, Path path) {
    const std::string* text = text_at(value, path);
    return text ? *text : "";
}
bool says(const JsonValue& value, Path path, std::string_view wanted) {
    const std::string* text = text_at(value, path);
    return text && *text == wanted;
}
const JsonValue::Array& list_at(const JsonValue& value, Path path) {
    static const JsonValue::Array none;
    const auto* list = inside(value, path).get<JsonValue::Array>();
    return list ? *list : none;
}

void emit_text_delta(AgentStreamState& state, std::string text) {
    // An empty delta must not set got_output, since nothing was shown.
    if (text.empty()) return;
    state.got_output = true;
    state.emit("text", {{"delta", std::move(text)}});
}
void emit_thinking_delta(AgentStreamState& state, std::string text) {
    if (!text.empty()) state.emit("thinking", {{"delta", std::move(text)}});
}
void emit_thinking_tokens(AgentStreamState& state, const JsonValue& tokens) {
    const auto* count = tokens.get<uint64_t>();
    if (count && *count > 0) state.emit("thinking_tokens", {{"tokens", *count}});
}
void emit_tool_call(AgentStreamState& state, std::string id, std::string_view name, JsonValue args) {
    static const std::string prefix = fill("mcp__{}__", editor_server);
    state.got_output = true;
    if (name.starts_with(prefix)) name.remove_prefix(prefix.size());
    state.emit("tool", {{"id", std::move(id)}, {"name", name}, {"args", std::move(args)}});
}
void emit_tool_done(AgentStreamState& state, std::string id, bool ok, ToolContent content) {
    state.emit("tool_done", {{"id", std::move(id)},
                             {"ok", ok},
                             {"text", std::move(content.text)},
                             {"images", std::move(content.images)}});
}
void keep_usage(AgentStreamState& state, const JsonValue& usage, std::string_view cached) {
    state.usage = Object{{"input", inside(usage, {"input_tokens"})},
                         {"output", inside(usage, {"output_tokens"})},
                         {"cached", inside(usage, {cached})}};
}

ToolContent tool_result_content(const JsonValue& content) {
    if (const auto* text = content.get<std::string>()) return {*text, {}};
    ToolContent found;
    bool has_text = false;
    for (const JsonValue& item : list_at(content, {})) {
        if (const std::string* text = text_at(item, {"text"})) {
            // The flag, not found.text.empty(), decides on the line break: the texts "" and "x"
            // become "\nx", so an empty first text still counts as a line.
            if (std::exchange(has_text, true)) found.text += '\n';
            found.text += *text;
        } else if (says(item, {"type"}, "image")) {
            // Pictures come in two forms: data and media_type nested in a source object, or data
            // and mimeType directly in the item.
            const bool has_source = inside(item, {"source"}).get<Object>();
            const std::string* data =
                has_source ? text_at(item, {"source", "data"}) : text_at(item, {"data"});
            const std::string* type =
                has_source ? text_at(item, {"source", "media_type"}) : text_at(item, {"mimeType"});
            if (data) found.images.push_back(fill("data:{};base64,{}", type ? *type : "image/jpeg", *data));
        }
    }
    return found;
}

void read_agent_line(AgentStreamState& state, std::string_view provider, std::string_view line) {
    if (!is_utf8(line)) return;
    const auto value = parse_json(trim_white_space(line));
    if (!value) return;
    // Any provider other than the two named here is read as Codex.
    const auto read = provider == "claude"   ? read_claude_line
                      : provider == "gemini" ? read_agy_line
                                             : read_codex_line;
    read(state, *value);
}

}  // namespace app
