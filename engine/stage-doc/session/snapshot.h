// What two versions of a document can share, and how much memory the later one takes by itself.
#pragma once

#include "stage-doc/records/records.h"

namespace stage {

// Layers of `next` that equal those of `previous` become the same objects. Gives about the bytes that only
// `next` holds.
uint64_t build_doc_snapshot(Project& next, const Project& previous);

}  // namespace stage
