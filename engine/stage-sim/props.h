// Vectors among the properties of a part.
#pragma once

#include "stage-core/camera.h"
#include "stage-core/part/node.h"

namespace stage {

// The numbers name.x, name.y and name.z.
Result<Vec3, PartPropError> read_prop_vector(const PartNode& part, std::string_view name);

}  // namespace stage
