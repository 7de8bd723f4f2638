// Checks documents. A document with errors can't be loaded, saved or produced by an edit.
#pragma once

#include "stage-core/part/node.h"
#include "stage-doc/check/issue.h"
#include "stage-doc/records/records.h"

namespace stage {

// Returns all issues, always in the same order. collect_check_errors leaves out the warnings.
Issues check_document(const Project& project, const PartKindRegistry& registry);

}  // namespace stage
