// Codex prints an item when it begins and when it is finished.
#include "agent_chat/line_parts.h"
#include "base/unicode.h"

namespace app {

using namespace stage;

namespace {

bool has_failed(const JsonValue& item) {
    return says(item, {"status"}, "failed") || inside(item, {"error"}) != JsonValue() ||
           inside(item, {"result", "isError"}) == JsonValue(true) ||
           inside(item, {"result", "is_error"}) == JsonValue(true);
}

void read_tool_end(AgentStreamState& state, const JsonValue& item) {
    const std::string id = text_or_empty(item, {"id"});
    ToolContent content = tool_result_content(inside(item, {"result", "content"}));
    if (!has_failed(item)) return emit_tool_done(state, id, true, std::move(content));
    const std::string texts[] = {text_or_empty(item, {"error", "message"}), text_or_empty(item, {"error"}),
                                 std::move(content.text), std::string(tool_failed)};
    for (const std::string& text : texts) {
        if (!is_all_white_space(text)) return emit_tool_done(state, id, false, {text, {}});
    }
}

void read_item(AgentStreamState& state, const JsonValue& item, bool is_complete) {
    if (says(item, {"type"}, "mcp_tool_call")) {
        const std::string* tool = text_at(item, {"tool"});
        emit_tool_call(state, text_or_empty(item, {"id"}), tool ? *tool : "tool",
                       inside(item, {"arguments"}));
        if (is_complete) read_tool_end(state, item);
    } else if (is_complete && says(item, {"type"}, "agent_message")) {
        emit_text_delta(state, std::string(trim_white_space_end(text_or_empty(item, {"text"}))) + "\n\n");
    } else if (is_complete && says(item, {"type"}, "reasoning")) {
        const std::string text(trim_white_space(text_or_empty(item, {"text"})));
        if (!text.empty()) state.emit("thought", {{"text", text}, {"tokens", 0}, {"before_text", false}});
    }
}

}  // namespace

void read_codex_line(AgentStreamState& state, const JsonValue& line) {
    const std::string type = text_or_empty(line, {"type"});
    if (type == "thread.started") {
        state.session_id = text_or_empty(line, {"thread_id"});
    } else if (type == "turn.completed") {
        state.finished = true;
        keep_usage(state, inside(line, {"usage"}), "cached_input_tokens");
    } else if (type == "turn.failed") {
        state.finished = true;
        const std::string* text = text_at(line, {"error", "message"});
        state.error = text ? *text : "Codex CLI 실행에 실패했어요";
    } else if (type == "item.started" || type == "item.completed") {
        read_item(state, inside(line, {"item"}), type == "item.completed");
    }
}

}  // namespace app
