// All parts of a layer in one list.
#pragma once

#include "stage-doc/records/records.h"

namespace stage {

struct PartWalkEntry {
    const Part* part = nullptr;
    uint32_t depth = 1;  // 1 for a part that lies directly in its list
    PartList list = PartList::Effects;
    const Part* parent = nullptr;
};

// List by list, each part before its children. Valid as long as the layer.
std::vector<PartWalkEntry> collect_layer_part_ids(const DocLayer& layer);

}  // namespace stage
