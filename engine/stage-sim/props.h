// Values that several numbers or a rounded one stand for in the properties of a part.
#pragma once

#include "stage-core/camera.h"
#include "stage-core/part/node.h"

namespace stage {

// The numbers name.x, name.y and name.z.
Result<Vec3, PartPropError> read_prop_vector(const PartNode& part, std::string_view name);
// A number, rounded into the range of a count.
Result<uint32_t, PartPropError> read_prop_count(const PartNode& part, std::string_view name);
uint32_t rounded_count(double value);

}  // namespace stage
