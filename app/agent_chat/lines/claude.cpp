// Claude Code prints messages in parts as they are written, and then once more as a whole. Texts are only
// taken from the parts, since a whole message repeats them. Tool calls are taken from whole messages, as only
// those are complete.
#include "agent_chat/lines/parts.h"

namespace app {

using namespace stage;

namespace {

void read_part(AgentStreamState& state, const JsonValue& event) {
    const std::string_view type = text_at(event, {"type"});
    if (type == "message_start") {
        state.thinking_blocks = 0;
    } else if (type == "content_block_start") {
        const JsonValue& block = json_at(event, {"content_block"});
        if (text_at(block, {"type"}) == "thinking") {
            ++state.thinking_blocks;
            state.emit("thinking_start", {});
        } else if (text_at(block, {"type"}) == "tool_use") {
            emit_tool_call(state, text_at(block, {"id"}), text_at(block, {"name"}), {});
        }
    } else if (type == "content_block_delta") {
        const JsonValue& delta = json_at(event, {"delta"});
        if (text_at(delta, {"type"}) == "thinking_delta") {
            emit_thinking_delta(state, text_at(delta, {"thinking"}));
        }
        if (text_at(delta, {"type"}) == "text_delta") emit_text_delta(state, text_at(delta, {"text"}));
    } else if (type == "message_delta" && state.thinking_blocks == 1) {
        // The count is for the whole message, so with two blocks it can't be assigned.
        emit_thinking_tokens(state, json_at(event, {"usage", "output_tokens_details", "thinking_tokens"}));
    }
}

void read_result(AgentStreamState& state, const JsonValue& line) {
    state.finished = true;
    keep_usage(state, json_at(line, {"usage"}), "cache_read_input_tokens");
    if (!flag_at(line, {"is_error"}) && text_at(line, {"subtype"}, "success") == "success") return;
    std::string_view error = "Claude CLI 실행에 실패했어요";
    if (const auto& errors = list_at(line, {"errors"}); !errors.empty())
        error = text_at(errors[0], {}, error);
    state.error = text_at(line, {"result"}, error);
}

}  // namespace

void read_claude_line(AgentStreamState& state, const JsonValue& line) {
    const std::string_view type = text_at(line, {"type"});
    if (type == "system") {
        if (text_at(line, {"subtype"}) == "init") state.session_id = text_at(line, {"session_id"});
        if (text_at(line, {"subtype"}) == "thinking_tokens") {
            emit_thinking_tokens(state, json_at(line, {"estimated_tokens"}));
        }
    } else if (type == "stream_event") {
        read_part(state, json_at(line, {"event"}));
    } else if (type == "assistant") {
        for (const JsonValue& block : list_at(line, {"message", "content"})) {
            if (text_at(block, {"type"}) != "tool_use") continue;
            emit_tool_call(state, text_at(block, {"id"}), text_at(block, {"name"}),
                           json_at(block, {"input"}));
        }
    } else if (type == "user") {
        for (const JsonValue& block : list_at(line, {"message", "content"})) {
            if (text_at(block, {"type"}) != "tool_result") continue;
            emit_tool_done(state, text_at(block, {"tool_use_id"}), !flag_at(block, {"is_error"}),
                           tool_result_content(json_at(block, {"content"})));
        }
    } else if (type == "result") {
        read_result(state, line);
    }
}

}  // namespace app
