/*
 * Checks the camera's properties and channels against the definitions for its type and the
 * project's size, then compares the fixed near and far distances. The comparison uses defaults for
 * absent values, so a far of 0.005 alone fails against 0.01.
 */
#include "stage-doc/check/camera.h"

#include "base/message.h"
#include "stage-doc/check/props.h"

namespace stage {

void check_camera(Issues& issues, const Project& project, const Camera& camera) {
    const std::vector<PropDef> defs = camera_prop_defs(camera.type, project.width, project.height);
    check_props_against_defs(issues, "camera", {"카메라"}, camera.props, camera.channels,
                             [&](std::string_view name) { return find_prop_def_in_list(defs, name); });

    // Animated distances are checked at each moment instead.
    const PropValue near_default = 0.01, far_default = 1e9;
    // Gives nullptr for a value that isn't a double, which skips the comparison below. The result
    // may point into the defaults, so they must be named variables.
    auto fixed = [&](std::string_view name, const PropValue& otherwise) {
        const PropValue* value = camera.props.get(name);
        return std::get_if<double>(value ? value : &otherwise);
    };
    const double* near = fixed("near", near_default);
    const double* far = fixed("far", far_default);
    if (near && far && *far <= *near)
        push_project_error(issues, "camera.props.far", "far는 near보다 커야 한다");
}

}  // namespace stage
