// All kinds of parts that a document can hold.
#pragma once

#include "stage-core/part/node.h"

namespace stage {

// Built at the first use and never changed. A fault in the tables is reported by every use.
Result<const PartKindRegistry*, std::string> part_kind_registry();

// Tests the kinds one by one and lists them by name. The first fault ends the build.
Result<PartKindRegistry, std::string> index_part_kinds(std::vector<PartKindDef> kinds);

}  // namespace stage
