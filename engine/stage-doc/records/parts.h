// Lists all parts of a layer.
#pragma once

#include "stage-doc/records/records.h"

namespace stage {

struct PartWalkEntry {
    const Part* part = nullptr;
    uint32_t depth = 1;  // 1 for a part directly in a layer's list
    PartList list = PartList::Effects;
    const Part* parent = nullptr;
};

// Goes through list by list, with each part before its children. Valid as long as the layer exists.
std::vector<PartWalkEntry> collect_layer_part_ids(const DocLayer& layer);

}  // namespace stage
