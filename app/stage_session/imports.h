// Adds imported files to the folder of films.
#pragma once

#include "stage_session/placed_files.h"
#include "stage_session/session.h"

namespace app {

ToolResult<void> place_file(StagedFile& file, PlacedFiles& placed);
// Returns the reply's entry for each file: its info, "path", "sha256" and whether it was "created".
ToolResult<stage::JsonValue::Array> place_batch(std::vector<BatchFile> files, PlacedFiles& placed);

}  // namespace app
