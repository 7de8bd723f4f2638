// The working copy of a batch.
#pragma once

#include "stage-doc/edit/index.h"

namespace stage {

// Commands change the project as they like, but never a layer that stands in it: they put a changed copy in
// its place.
struct Draft {
    Project project;
    DocIndex index;  // as the document was after the last finished command
    RetiredIds retired;
    const PartKindRegistry* registry = nullptr;
    std::shared_ptr<const Project> checked;  // the document after the last finished command
};

// After each command: finds out what it changed, tidies that up, checks the rules that read it and notes its
// IDs. Fails with Check or RetiredId; the draft is worth nothing then. Marks whose objects are gone go too,
// unless the command set them itself.
Result<void, EditError> finish_command(Draft& draft, bool sets_annotations = false);
// After a command that changed only values, keys or texts of one layer or part: checks just that.
Result<void, EditError> finish_property_command(Draft& draft, std::string_view target);

// What an edit of keys did to a curve.
struct CurveReport {
    size_t command = 0;  // its index in the batch
    std::string target, prop;
    double time = 0;
    bool inserted = false;            // or removed
    bool kept = false;                // the curve has its old shape
    std::optional<double> max_error;  // of one that changed by a finite amount
    bool operator==(const CurveReport&) const = default;
};

}  // namespace stage
