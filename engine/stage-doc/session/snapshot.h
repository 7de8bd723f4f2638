// Lets two versions of a document share memory, and measures how much the later one takes by itself.
#pragma once

#include "stage-doc/records/records.h"

namespace stage {

// Layers in `next` that equal those in `previous` become the same objects. Returns roughly how many bytes
// only `next` uses.
uint64_t build_doc_snapshot(Project& next, const Project& previous);

}  // namespace stage
