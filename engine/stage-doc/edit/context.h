// What every edit operation works on.
#pragma once

#include "stage-doc/command/command.h"
#include "stage-doc/edit/draft.h"

namespace stage {

using EditResult = Result<void, EditError>;

struct CommandContext {
    Draft& draft;
    std::vector<CurveReport>& curves;  // of the whole batch
    size_t command = 0;                // its index in the batch
    bool snap = true;                  // times go to the nearest frame

    Project& project() const { return draft.project; }
    // The document as it was before this command.
    const DocIndex& index() const { return draft.index; }
};

}  // namespace stage
