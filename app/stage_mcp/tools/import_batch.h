// Imports many files and the edits that use them in one step, which is how a design is put into the film.
//
// The body begins with the length of a JSON manifest as four bytes in little-endian order. The manifest
// follows, and then the files one after another.
#pragma once

#include "stage_session/batch.h"

namespace app {

ToolError batch_too_large_error();
ToolResult<stage::JsonValue> import_batch(App& app, StageSession& session, std::string_view body);

}  // namespace app
