// Protects locked layers when a document is replaced by another version of it.
#pragma once

#include "stage-doc/edit/error.h"
#include "stage-doc/records/records.h"

namespace stage {

// A layer is protected if it, or one of its parents, is locked in both versions.
Result<void, EditError> check_locked_layers(const Project& before, const Project& after);

}  // namespace stage
