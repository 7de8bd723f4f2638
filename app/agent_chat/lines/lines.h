// Turns what agents print while they work, each in its own format, into events of a conversation.
#pragma once

#include <filesystem>
#include <functional>

#include "base/json/value.h"

namespace app {

// The state of one attempt to get an answer.
struct AgentStreamState {
    std::function<void(std::string_view kind, stage::JsonValue::Object payload)> emit;
    std::filesystem::path home = {};  // the agent stores pictures from its tools below this folder

    std::string session_id = {};  // the agent's own ID for the conversation
    std::optional<std::string> error = {};
    stage::JsonValue usage = {};
    bool got_output = false;   // the person has seen something, so no other agent may answer any more
    bool finished = false;     // the agent has reported its final result
    bool is_too_much = false;  // it printed more than a conversation may hold, so it is ended

    size_t thinking_blocks = 0;
    std::optional<uint64_t> text_step = {};
};

// Ignores lines that it doesn't understand.
void read_agent_line(AgentStreamState& state, std::string_view provider, std::string_view line);

struct ToolContent {
    std::string text;
    stage::JsonValue::Array images;  // as data addresses
};
// Reads a tool's result in the protocol's form: a text, or a list of texts and pictures.
ToolContent tool_result_content(const stage::JsonValue& content);

}  // namespace app
