// What shape parts need from outside: paths computed from formulas, and the pictures that they refer to.
#pragma once

#include <set>

#include "stage-engine/scene/content.h"
#include "stage-shape/resources.h"

namespace stage {

struct PartNeeds {
    std::set<std::string, std::less<>> pictures;  // media and artboards
    bool formulas = false;
};
// Only for enabled parts.
PartNeeds find_part_needs(std::span<const PartNode> parts);

// Artboards are returned as groups that still have to be rendered. If something looks the same as last time,
// the same object is returned.
Result<PartPictures, EngineError> load_part_pictures(const LayerScope& scope, LayerMemory& memory,
                                                     const PartNeeds& needs, double time);
// Artboards are represented by blank pictures of their size.
Result<PartResources, EngineError> read_part_resources(const LayerScope& scope, LayerMemory& memory,
                                                       std::span<const PartNode> parts,
                                                       const PartPictures& pictures, double time);

}  // namespace stage
