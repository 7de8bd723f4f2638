// What shape parts show besides themselves: paths that follow a formula, and the pictures that they name.
#pragma once

#include <set>

#include "stage-engine/scene/content.h"
#include "stage-shape/resources.h"

namespace stage {

struct PartNeeds {
    std::set<std::string, std::less<>> pictures;  // media and artboards
    bool formulas = false;
};
// Of the enabled parts.
PartNeeds find_part_needs(std::span<const PartNode> parts);

// Artboards are groups that must be rendered. What shows the same as at the last time is the same object.
Result<PartPictures, EngineError> load_part_pictures(const LayerScope& scope, LayerMemory& memory,
                                                     const PartNeeds& needs, double time);
// For artboards there are blank pictures of their size.
Result<PartResources, EngineError> read_part_resources(const LayerScope& scope, LayerMemory& memory,
                                                       std::span<const PartNode> parts,
                                                       const PartPictures& pictures, double time);

}  // namespace stage
