// Where command-line agents reach the open film: a small server on the loopback interface, and the files by
// which they find it.
#pragma once

#include "command/life.h"
#include "editor_mcp/json_rpc.h"
#include "system/loopback.h"

namespace app {

// Once; a further call does nothing while it runs, and tries again where no port was free.
void editor_mcp_server_start(App& app);
extern const FolderLife editor_mcp_life;

constexpr uint16_t first_mcp_port = 47821, last_mcp_port = 47836;
constexpr uint64_t max_mcp_body = 32 << 20;

// Why a request isn't read at all: its status, or nothing. Pages of other sites must not reach the film
// through their visitor's browser, which tells where they come from.
std::optional<std::string_view> refuse_mcp_request(const HttpHead& head);

// The file of another user where agents look for our address; empty when there is none.
std::string find_foreign_address();

// Of the path, without its query.
std::optional<McpEndpoint> find_mcp_endpoint(App& app, std::string_view path);

// The answers to all messages as JSON text, empty when none wants one. A short message can ask for a long
// answer, so those behind too many bytes of answers aren't carried out.
std::string answer_mcp_batch(App& app, const McpEndpoint& endpoint, const stage::JsonValue::Array& batch);
constexpr size_t max_batch_answers = 64 << 20;

}  // namespace app
