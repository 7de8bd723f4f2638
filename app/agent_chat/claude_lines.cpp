// Claude Code prints parts of messages as they are made, then whole messages. Texts are taken from the parts
// alone; a tool's call is complete only in the whole message.
#include "agent_chat/line_parts.h"

namespace app {

using namespace stage;

namespace {

void read_part(AgentStreamState& state, const JsonValue& event) {
    if (says(event, {"type"}, "message_start")) {
        state.thinking_blocks = 0;
    } else if (says(event, {"type"}, "content_block_start")) {
        const JsonValue& block = inside(event, {"content_block"});
        if (says(block, {"type"}, "thinking")) {
            ++state.thinking_blocks;
            state.emit("thinking_start", {});
        } else if (says(block, {"type"}, "tool_use")) {
            emit_tool_call(state, text_or_empty(block, {"id"}), text_or_empty(block, {"name"}), {});
        }
    } else if (says(event, {"type"}, "content_block_delta")) {
        const JsonValue& delta = inside(event, {"delta"});
        if (says(delta, {"type"}, "thinking_delta")) {
            emit_thinking_delta(state, text_or_empty(delta, {"thinking"}));
        }
        if (says(delta, {"type"}, "text_delta")) emit_text_delta(state, text_or_empty(delta, {"text"}));
    } else if (says(event, {"type"}, "message_delta") && state.thinking_blocks == 1) {
        // The count is that of the whole message: with two blocks nobody knows whose it is.
        emit_thinking_tokens(state, inside(event, {"usage", "output_tokens_details", "thinking_tokens"}));
    }
}

void read_result(AgentStreamState& state, const JsonValue& line) {
    state.finished = true;
    keep_usage(state, inside(line, {"usage"}), "cache_read_input_tokens");
    const std::string* subtype = text_at(line, {"subtype"});
    if (inside(line, {"is_error"}) != JsonValue(true) && (!subtype || *subtype == "success")) return;
    const JsonValue::Array& errors = list_at(line, {"errors"});
    const std::string* text = text_at(line, {"result"});
    if (!text && !errors.empty()) text = errors[0].get<std::string>();
    state.error = text ? *text : "Claude CLI 실행에 실패했어요";
}

}  // namespace

void read_claude_line(AgentStreamState& state, const JsonValue& line) {
    if (says(line, {"type"}, "system")) {
        if (says(line, {"subtype"}, "init")) state.session_id = text_or_empty(line, {"session_id"});
        if (says(line, {"subtype"}, "thinking_tokens")) {
            emit_thinking_tokens(state, inside(line, {"estimated_tokens"}));
        }
    } else if (says(line, {"type"}, "stream_event")) {
        read_part(state, inside(line, {"event"}));
    } else if (says(line, {"type"}, "assistant")) {
        for (const JsonValue& block : list_at(line, {"message", "content"})) {
            if (!says(block, {"type"}, "tool_use")) continue;
            emit_tool_call(state, text_or_empty(block, {"id"}), text_or_empty(block, {"name"}),
                           inside(block, {"input"}));
        }
    } else if (says(line, {"type"}, "user")) {
        for (const JsonValue& block : list_at(line, {"message", "content"})) {
            if (!says(block, {"type"}, "tool_result")) continue;
            emit_tool_done(state, text_or_empty(block, {"tool_use_id"}),
                           inside(block, {"is_error"}) != JsonValue(true),
                           tool_result_content(inside(block, {"content"})));
        }
    } else if (says(line, {"type"}, "result")) {
        read_result(state, line);
    }
}

}  // namespace app
