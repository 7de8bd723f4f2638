// Implements the Model Context Protocol: takes one JSON-RPC message and returns one answer.
#pragma once

#include "command/command.h"

namespace app {

// Parses the body of a request. Refuses calls of stage tools that repeat a key, since the agent meant both
// values.
stage::Result<stage::JsonValue, std::string> parse_mcp_request_body(std::string_view body);

stage::JsonValue jsonrpc_error_response(stage::JsonValue id, int code, std::string_view message);
stage::JsonValue jsonrpc_success_response(stage::JsonValue id, stage::JsonValue result);
constexpr int jsonrpc_parse_error = -32700, jsonrpc_unknown_method = -32601, jsonrpc_invalid_params = -32602,
              jsonrpc_too_much = -32000;

struct McpEndpoint {
    bool stage_mode = false;        // only the stage's tools
    stage::JsonValue session = {};  // what the conversation may do; null without one
    bool design = false;            // for the design canvas
    std::string client = {};        // names an agent's connection; empty if the agent doesn't repeat its name
};

// Returns nothing for messages that need no answer.
std::optional<stage::JsonValue> editor_mcp_handle_request(App& app, const stage::JsonValue& request,
                                                          const McpEndpoint& endpoint);

}  // namespace app
