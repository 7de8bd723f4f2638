// A cloud of points and lines in space, ready to be drawn.
#pragma once

#include <optional>

#include "stage-3d/raw_vector.h"
#include "stage-core/camera.h"
#include "stage-core/value/value.h"

namespace stage {

enum class CloudBlend : uint8_t {
    Add,     // colours add up, in any order
    Normal,  // near over far
};
enum class PointEdge : uint8_t { Soft, Glow };
enum class LineWidthMode : uint8_t {
    Screen,       // lines keep their width at any depth
    Perspective,  // they are thinner far away
};

struct CloudSettings {
    std::optional<CameraSpec> camera;  // none: default_camera
    Transform3DValues transform;
    double falloff = 0;  // 0 to 1: how much darker distant things are
    CloudBlend blend = CloudBlend::Add;
    PointEdge edge = PointEdge::Soft;
    LineWidthMode width_mode = LineWidthMode::Screen;
    bool operator==(const CloudSettings&) const = default;
};

// Sizes are in pixels where the depth equals the camera's zoom.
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
    uint32_t width = 0, height = 0;  // of the picture
    CloudSettings settings;
    RawVector<CloudScenePoint> points;
    RawVector<CloudSceneSegment> segments;
};

}  // namespace stage
