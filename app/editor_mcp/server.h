// The server for command-line agents on the loopback interface, and the files by which they find it.
#pragma once

#include "command/life.h"
#include "editor_mcp/json_rpc.h"
#include "system/loopback.h"

namespace app {

// Does nothing if the server is running already. If no port was free, it tries again.
void editor_mcp_server_start(App& app);
extern const FolderLife editor_mcp_life;

constexpr uint16_t first_mcp_port = 47821, last_mcp_port = 47836;
constexpr uint64_t max_mcp_body = 32 << 20;

// Returns the HTTP status with which to refuse a request before reading it, if any. Pages of other sites must
// not reach the film through a visitor's browser, which tells where they come from.
std::optional<std::string_view> refuse_mcp_request(const HttpHead& head);

// Returns the file of another user in the place where agents look for our address, or an empty text.
std::string find_foreign_address();

// `path` may have a query, which is ignored.
std::optional<McpEndpoint> find_mcp_endpoint(App& app, std::string_view path);

// Returns the answers to all messages as JSON text, or nothing if none needs one. Short messages can cause
// long answers, so once these exceed a limit the remaining messages aren't carried out.
std::string answer_mcp_batch(App& app, const McpEndpoint& endpoint, const stage::JsonValue::Array& batch);
constexpr size_t max_batch_answers = 64 << 20;

}  // namespace app
