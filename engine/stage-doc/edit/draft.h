// The working copy of a batch.
#pragma once

#include "stage-doc/edit/index.h"

namespace stage {

// Commands may change the project in any way, but must never change a layer in place: they replace it with a
// changed copy.
struct Draft {
    Project project;
    DocIndex index;  // describes the document after the last finished command
    RetiredIds retired;
    const PartKindRegistry* registry = nullptr;
    std::shared_ptr<const Project> checked;  // the document after the last finished command
};

// Call this after each command. It finds out what has changed, tidies it up, runs the affected checks and
// notes new IDs. If it fails, with Check or RetiredId, the draft can't be used any more. Marks whose objects
// are gone are removed, unless the command itself set them.
Result<void, EditError> finish_command(Draft& draft, bool sets_annotations = false);
// Call this instead after a command that changed only values, keys or texts of one layer or part: only these
// are checked.
Result<void, EditError> finish_property_command(Draft& draft, std::string_view target);

// How an edit of keys affected a curve.
struct CurveReport {
    size_t command = 0;  // index in the batch
    std::string target, prop;
    double time = 0;
    bool inserted = false;            // false: removed
    bool kept = false;                // the curve has kept its shape
    std::optional<double> max_error;  // if the curve changed by a finite amount
    bool operator==(const CurveReport&) const = default;
};

}  // namespace stage
