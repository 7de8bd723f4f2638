// The gate of the document: a document with an error is neither loaded nor saved nor made by an edit.
#pragma once

#include "stage-core/part/node.h"
#include "stage-doc/check/issue.h"
#include "stage-doc/records/records.h"

namespace stage {

// All findings, always in the same order. collect_check_errors leaves out the warnings.
Issues check_document(const Project& project, const PartKindRegistry& registry);

}  // namespace stage
