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

uint32_t rounded_count(double value) {
    double whole = std::round(value);
    if (!(whole > 0)) return 0;
    return whole >= UINT32_MAX ? UINT32_MAX : uint32_t(whole);
}

Result<uint32_t, PartPropError> read_prop_count(const PartNode& part, std::string_view name) {
    return rounded_count(TRY(part_prop_number(part, name)));
}

}  // namespace stage
