// Batches of commands.
#pragma once

#include "stage-doc/command/command.h"
#include "stage-doc/session/session.h"

namespace stage {

// Either every command of the batch succeeds and all of it becomes one undo step, or the session stays as it
// was.
Result<EditOutcome, BatchError> apply_request(EditSession& session, const Request& request);

}  // namespace stage
