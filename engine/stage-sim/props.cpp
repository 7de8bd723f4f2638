/*
 * Reads a vector as three numeric properties, replacing the last letter of one path for each axis;
 * the first failure ends it.
 */
#include "stage-sim/props.h"

#include <cmath>

namespace stage {

Result<Vec3, PartPropError> read_prop_vector(const PartNode& part, std::string_view name) {
    std::string path = std::string(name) + ".x";
    Vec3 vector;
    for (auto [axis, value] :
         {std::pair('x', &vector.x), std::pair('y', &vector.y), std::pair('z', &vector.z)}) {
        path.back() = axis;
        *value = TRY(part_prop_number(part, path));
    }
    return vector;
}

}  // namespace stage
