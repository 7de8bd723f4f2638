// What the engine says about documents and edits, as stage tools and pages get it.
#pragma once

#include "files/tool_error.h"
#include "stage-doc/file/file.h"
#include "stage-doc/session/session.h"

namespace app {

ToolError stage_edit_error_json(const stage::EditError& error);
ToolError stage_doc_error_to_json(const stage::LoadError& error);
// Of a batch that an agent sent. Of a single command the batch was made for it, so the place is told without.
ToolError stage_doc_error_reply(const stage::LoadError& error, bool is_single);

// The program has no open film, or not yet.
ToolError no_session_error();
// Something broke off with an exception. What it worked on is as it was.
ToolError broken_off_error(const std::exception& error);

}  // namespace app
