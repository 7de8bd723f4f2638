// Many files and the edits that use them, in one step: how a design comes into the film.
//
// The body is the length of a JSON manifest as four bytes, the lowest first, then the manifest, then the
// files one after another.
#pragma once

#include "stage_session/session.h"

namespace app {

constexpr uint64_t max_manifest_bytes = 64 << 20, max_batch_bytes = uint64_t(1) << 30;

ToolError batch_too_large_error();
ToolResult<stage::JsonValue> import_batch(App& app, StageSession& session, std::string body);

}  // namespace app
