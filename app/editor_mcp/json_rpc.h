// The Model Context Protocol: one JSON-RPC message in, one answer out.
#pragma once

#include "command/command.h"

namespace app {

// The body of a request. A call of a stage tool that repeats a key is refused: an agent that writes one twice
// means both.
stage::Result<stage::JsonValue, std::string> parse_mcp_request_body(std::string_view body);

stage::JsonValue jsonrpc_error_response(stage::JsonValue id, int code, std::string_view message);
stage::JsonValue jsonrpc_success_response(stage::JsonValue id, stage::JsonValue result);
constexpr int jsonrpc_parse_error = -32700, jsonrpc_unknown_method = -32601, jsonrpc_invalid_params = -32602,
              jsonrpc_too_much = -32000;

struct McpEndpoint {
    bool stage_mode = false;        // knows the stage's tools alone
    stage::JsonValue session = {};  // what the conversation may do; null without one
    bool design = false;            // of the design canvas
};

// None for messages that want no answer.
std::optional<stage::JsonValue> editor_mcp_handle_request(App& app, const stage::JsonValue& request,
                                                          const McpEndpoint& endpoint);

}  // namespace app
