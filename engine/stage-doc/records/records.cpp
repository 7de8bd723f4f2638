/*
 * Compares artboards, taking layers with the same pointer as equal and comparing contents only
 * where pointers differ, which spares shared layers.
 */
#include "stage-doc/records/records.h"

#include <algorithm>

namespace stage {

bool DocArtboard::operator==(const DocArtboard& other) const {
    auto same_layer = [](const LayerPtr& a, const LayerPtr& b) { return a == b || *a == *b; };
    return id == other.id && name == other.name && width == other.width && height == other.height &&
           layers.equal(other.layers, same_layer);
}

}  // namespace stage
