// The camera, and the position of layers in space: their properties, and their values at one time.
#pragma once

#include <string_view>
#include <vector>

#include "stage-core/value/prop_def.h"

namespace stage {

struct Vec3 {
    double x = 0, y = 0, z = 0;

    bool operator==(const Vec3&) const = default;
    Vec3 operator+(Vec3 o) const { return {x + o.x, y + o.y, z + o.z}; }
    Vec3 operator-(Vec3 o) const { return {x - o.x, y - o.y, z - o.z}; }
    Vec3 operator*(double s) const { return {x * s, y * s, z * s}; }
};

enum class CameraType : uint8_t {
    OneNode,
    TwoNode,  // faces its target
};

// Lengths are in pixels, angles in degrees.
struct CameraSpec {
    CameraType type = CameraType::OneNode;
    Vec3 target;  // only for a two-node camera
    Vec3 position, orientation, rotation;
    double zoom = 0;  // the distance at which a pixel keeps its size
    double near = 0.01, far = 1e9;
    double aperture = 0, focus_distance = 0, blur = 1;
    bool operator==(const CameraSpec&) const = default;
};

struct Transform3DValues {
    Vec3 position, anchor;
    Vec3 scale = {1, 1, 1};
    Vec3 orientation, rotation;
    bool operator==(const Transform3DValues&) const = default;
};

// The properties of a layer's 3D transform. For the camera, see camera_prop_defs.
const std::vector<PropDef>& build_camera_prop_defs();

// The camera's properties. With their defaults, a frame of this size looks unchanged.
std::vector<PropDef> camera_prop_defs(CameraType type, uint32_t width, uint32_t height);

// A number property, with the label that both tables use for its name. The name must be a literal.
PropDef camera_prop_label(std::string_view name, PropUnit unit, std::optional<PropRange> range,
                          double default_value);

}  // namespace stage
