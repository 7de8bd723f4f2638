// Reads several properties of a part at once.
#pragma once

#include <initializer_list>

#include "stage-core/camera.h"
#include "stage-core/part/node.h"

namespace stage {

// Reads the numbers name.x and name.y.
Result<Point, PartPropError> read_vec2_prop(const PartNode& part, std::string_view name);
// Reads the numbers name.x, name.y and name.z.
Result<Vec3, PartPropError> read_prop_vector(const PartNode& part, std::string_view name);

// A property and the variable for its value. Integers are read as counts.
struct PropTarget {
    std::string_view name;
    std::variant<double*, float*, uint32_t*, bool*, Rgba*, std::string*, Point*, Vec3*> to;
};
// Reads them in this order and stops at the first error.
Result<void, PartPropError> read_part_props(const PartNode& part, std::initializer_list<PropTarget> props);

}  // namespace stage
