// A cloud of points and lines in space, ready to be drawn.
#pragma once

#include <optional>

#include "stage-3d/raw_vector.h"
#include "stage-core/camera.h"
#include "stage-core/value/value.h"

namespace stage {

enum class CloudBlend : uint8_t {
    Add,     // colours are added up, in any order
    Normal,  // near covers far
};
enum class PointEdge : uint8_t { Soft, Glow };
enum class LineWidthMode : uint8_t {
    Screen,       // lines have the same width at any depth
    Perspective,  // lines get thinner in the distance
};

struct CloudSettings {
    std::optional<CameraSpec> camera;  // unset for default_camera
    Transform3DValues transform;
    double falloff = 0;  // from 0 to 1: how much darker things get in the distance
    CloudBlend blend = CloudBlend::Add;
    PointEdge edge = PointEdge::Soft;
    LineWidthMode width_mode = LineWidthMode::Screen;
    bool operator==(const CloudSettings&) const = default;
};

// Sizes are in pixels at the depth where the camera shows them unchanged, which is its zoom.
struct CloudScenePoint {
    Rgba color;
    Vec3 position;
    double size = 0;  // the diameter
    double brightness = 1;
};

struct CloudSceneSegment {
    Rgba color;
    Vec3 from, to;
    double width = 0;
};

struct CloudScene {
    uint32_t width = 0, height = 0;  // size of the picture
    CloudSettings settings;
    RawVector<CloudScenePoint> points;
    RawVector<CloudSceneSegment> segments;
};

}  // namespace stage
