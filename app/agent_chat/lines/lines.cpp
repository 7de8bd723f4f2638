/*
 * Takes a printed line through UTF-8 and JSON checks to the reader for its provider, and holds the
 * helpers by which the readers answer. The emit functions build the payloads and call state.emit
 * at once, so events leave in the order of the lines. Session, usage and error aren't sent as
 * events but stay in the state for whoever owns the attempt. Tool results pass through
 * tool_result_content first, which brings texts and pictures into one form.
 */
#include "agent_chat/lines/lines.h"

#include "agent_chat/lines/parts.h"
#include "agents/agy.h"
#include "base/message.h"
#include "base/text/unicode.h"

namespace app {

using namespace stage;
using Object = JsonValue::Object;

void emit_text_delta(AgentStreamState& state, std::string_view text) {
    // Returning early keeps got_output false, which matters because that flag rules out an answer
    // from another agent.
    if (text.empty()) return;
    state.got_output = true;
    state.emit("text", {{"delta", text}});
}
void emit_thinking_delta(AgentStreamState& state, std::string_view text) {
    if (!text.empty()) state.emit("thinking", {{"delta", text}});
}
void emit_thinking_tokens(AgentStreamState& state, const JsonValue& tokens) {
    // Null unless the value is held as an unsigned number, so a missing count sends nothing, just
    // like a count of 0.
    const auto* count = tokens.get<uint64_t>();
    if (count && *count > 0) state.emit("thinking_tokens", {{"tokens", *count}});
}
void emit_tool_call(AgentStreamState& state, std::string_view id, std::string_view name, JsonValue args) {
    static const std::string prefix = fill("mcp__{}__", editor_server);
    state.got_output = true;
    // Shows editor tools by their short names: "mcp__mivex-editor__stage_get" becomes "stage_get".
    // Names of other servers keep their prefix.
    if (name.starts_with(prefix)) name.remove_prefix(prefix.size());
    state.emit("tool", {{"id", id}, {"name", name}, {"args", std::move(args)}});
}
void emit_tool_done(AgentStreamState& state, std::string_view id, bool ok, ToolContent content) {
    state.emit(
        "tool_done",
        {{"id", id}, {"ok", ok}, {"text", std::move(content.text)}, {"images", std::move(content.images)}});
}
void keep_usage(AgentStreamState& state, const JsonValue& usage, std::string_view cached) {
    // Counts that the agent didn't report are kept as null rather than 0. Each call replaces the
    // earlier usage as a whole.
    state.usage = Object{{"input", json_at(usage, {"input_tokens"})},
                         {"output", json_at(usage, {"output_tokens"})},
                         {"cached", json_at(usage, {cached})}};
}

ToolContent tool_result_content(const JsonValue& content) {
    if (const auto* text = content.get<std::string>()) return {*text, {}};
    ToolContent found;
    bool has_text = false;
    for (const JsonValue& item : list_at(content, {})) {
        if (const auto* text = json_at<std::string>(item, {"text"})) {
            if (std::exchange(has_text, true)) found.text += '\n';
            found.text += *text;
        } else if (text_at(item, {"type"}) == "image") {
            const bool has_source = json_at<Object>(item, {"source"});
            // With a source object, data and type are read from it, otherwise from the item
            // itself. A picture without a type is taken as JPEG, and one without data is left out.
            const JsonValue& image = has_source ? json_at(item, {"source"}) : item;
            const auto type = text_at(image, {has_source ? "media_type" : "mimeType"}, "image/jpeg");
            const auto* data = json_at<std::string>(image, {"data"});
            if (data) found.images.push_back(fill("data:{};base64,{}", type, *data));
        }
    }
    return found;
}

void read_agent_line(AgentStreamState& state, std::string_view provider, std::string_view line) {
    // Checked before parsing, so that broken bytes never reach the events.
    if (!is_utf8(line)) return;
    const auto value = parse_json(trim_white_space(line));
    if (!value) return;
    const auto read = provider == "claude"   ? read_claude_line
                      : provider == "gemini" ? read_agy_line
                                             : read_codex_line;
    read(state, *value);
}

}  // namespace app
