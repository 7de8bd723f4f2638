// Everything that an edit operation works with.
#pragma once

#include "stage-doc/command/command.h"
#include "stage-doc/edit/draft.h"

namespace stage {

using EditResult = Result<void, EditError>;

struct CommandContext {
    Draft& draft;
    std::vector<CurveReport>& curves;  // for the whole batch
    size_t command = 0;                // index in the batch
    bool snap = true;                  // move times to the nearest frame

    Project& project() const { return draft.project; }
    // Describes the document before this command.
    const DocIndex& index() const { return draft.index; }
};

}  // namespace stage
