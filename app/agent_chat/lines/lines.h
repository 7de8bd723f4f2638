// What agents print while they work, each in a format of its own, as the events of a conversation.
#pragma once

#include <filesystem>
#include <functional>

#include "base/json/value.h"

namespace app {

// Of one attempt to get an answer.
struct AgentStreamState {
    std::function<void(std::string_view kind, stage::JsonValue::Object payload)> emit;
    std::filesystem::path home = {};  // below it the agent keeps pictures that its tools gave

    std::string session_id = {};  // under which the agent remembers the conversation
    std::optional<std::string> error = {};
    stage::JsonValue usage = {};
    bool got_output = false;   // the person has seen something: from now on nobody else answers
    bool finished = false;     // the agent has reported its final result
    bool is_too_much = false;  // it has printed more than a conversation takes: it is ended

    size_t thinking_blocks = 0;
    std::optional<uint64_t> text_step = {};
};

// Lines that aren't understood are passed over.
void read_agent_line(AgentStreamState& state, std::string_view provider, std::string_view line);

struct ToolContent {
    std::string text;
    stage::JsonValue::Array images;  // as data addresses
};
// Of a tool's result, as the tool protocol has it: a text, or a list of texts and pictures.
ToolContent tool_result_content(const stage::JsonValue& content);

}  // namespace app
