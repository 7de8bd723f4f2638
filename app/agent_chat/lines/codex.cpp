// Codex prints each item twice: when it begins and when it is finished.
#include "agent_chat/lines/parts.h"
#include "base/text/unicode.h"

namespace app {

using namespace stage;

namespace {

// Any one sign is enough: the status, an error that isn't null, or the flag in either spelling. A
// missing error reads as null and so doesn't count.
bool has_failed(const JsonValue& item) {
    return text_at(item, {"status"}) == "failed" || json_at(item, {"error"}) != JsonValue() ||
           flag_at(item, {"result", "isError"}) || flag_at(item, {"result", "is_error"});
}

void read_tool_end(AgentStreamState& state, const JsonValue& item) {
    const std::string_view id = text_at(item, {"id"});
    ToolContent content = tool_result_content(json_at(item, {"result", "content"}));
    if (!has_failed(item)) return emit_tool_done(state, id, true, std::move(content));
    // Takes the first text that isn't blank, from the most specific to the most general. The error
    // may be an object with a message or a plain text, hence both lookups. tool_failed isn't
    // blank, so the loop always sends one tool_done.
    for (std::string_view text : {text_at(item, {"error", "message"}), text_at(item, {"error"}),
                                  std::string_view(content.text), tool_failed}) {
        if (!is_all_white_space(text)) return emit_tool_done(state, id, false, {std::string(text), {}});
    }
}

void read_item(AgentStreamState& state, const JsonValue& item, bool is_complete) {
    const std::string_view type = text_at(item, {"type"});
    if (type == "mcp_tool_call") {
        // Sent for the start and again for the end, with the same id. An item that is only
        // reported when finished therefore still has its call before its result.
        emit_tool_call(state, text_at(item, {"id"}), text_at(item, {"tool"}, "tool"),
                       json_at(item, {"arguments"}));
        if (is_complete) read_tool_end(state, item);
    } else if (is_complete && type == "agent_message") {
        // The blank line separates this message from the next one. It also means that the delta is
        // never empty: a text of "  " is sent as "\n\n" and counts as output.
        emit_text_delta(state, std::string(trim_white_space_end(text_at(item, {"text"}))) + "\n\n");
    } else if (is_complete && type == "reasoning") {
        const std::string_view text = trim_white_space(text_at(item, {"text"}));
        if (!text.empty()) state.emit("thought", {{"text", text}, {"tokens", 0}, {"before_text", false}});
    }
}

}  // namespace

void read_codex_line(AgentStreamState& state, const JsonValue& line) {
    const std::string_view type = text_at(line, {"type"});
    if (type == "thread.started") {
        state.session_id = text_at(line, {"thread_id"});
    } else if (type == "turn.completed") {
        state.finished = true;
        keep_usage(state, json_at(line, {"usage"}), "cached_input_tokens");
    } else if (type == "turn.failed") {
        // A failed turn is a final result too; it sets an error but leaves the usage untouched.
        state.finished = true;
        state.error = text_at(line, {"error", "message"}, "Codex CLI 실행에 실패했어요");
    } else if (type == "item.started" || type == "item.completed") {
        read_item(state, json_at(line, {"item"}), type == "item.completed");
    }
}

}  // namespace app
