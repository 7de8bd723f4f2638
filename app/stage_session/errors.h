// Converts errors about documents and edits for tools and pages.
#pragma once

#include "files/tool_error.h"
#include "stage-doc/file/file.h"
#include "stage-doc/session/session.h"

namespace app {

ToolError stage_edit_error_json(const stage::EditError& error);
ToolError stage_doc_error_to_json(const stage::LoadError& error);
// Converts an error in a batch from an agent. If the agent sent a single command, the error omits its place
// in the batch.
ToolError stage_doc_error_reply(const stage::LoadError& error, bool is_single);

// There is no open film, or not yet.
ToolError no_session_error();
// An exception has ended the work. The data is unchanged.
ToolError broken_off_error(const std::exception& error);

}  // namespace app
