// What locks protect when a document is replaced by another version of it.
#pragma once

#include "stage-doc/edit/error.h"
#include "stage-doc/records/records.h"

namespace stage {

// A layer is protected where it, or a layer above it, is locked in both versions.
Result<void, EditError> check_locked_layers(const Project& before, const Project& after);

}  // namespace stage
