// Applies batches of commands.
#pragma once

#include "stage-doc/command/command.h"
#include "stage-doc/session/session.h"

namespace stage {

// Either every command succeeds and the batch becomes one undo step, or the session stays unchanged.
Result<EditOutcome, BatchError> apply_request(EditSession& session, const Request& request);

}  // namespace stage
