// Many files and the edits that use them, in one step: how a design comes into the film.
//
// The body is the length of a JSON manifest as four bytes, the lowest first, then the manifest, then the
// files one after another.
#pragma once

#include "stage_session/batch.h"

namespace app {

ToolError batch_too_large_error();
ToolResult<stage::JsonValue> import_batch(App& app, StageSession& session, std::string_view body);

}  // namespace app
