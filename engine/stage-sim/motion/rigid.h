// A flat world of rigid bodies that are connected by joints.
#pragma once

#include <vector>

#include "stage-sim/error.h"

namespace stage {

struct RigidBody {
    bool box = false;
    double size_a = 0,
           size_b = 0;  // half the width and height of a box, the radius of a circle, 1 for a polygon
    Point position, velocity;
    double angle = 0, spin = 0;
    double mass = 0;  // 0: the body never moves
    double bounce = 0, friction = 0;
    bool operator==(const RigidBody&) const = default;
};

struct RigidJoint {
    enum class Kind : uint8_t { Pin, Distance, Spring };
    Kind kind = Kind::Pin;
    double length = 0, stiffness = 0, damping = 0;
    size_t body_a = 0, body_b = 0;
    Point anchor_a, anchor_b;  // relative to the centres of the bodies
    bool operator==(const RigidJoint&) const = default;
};

struct RigidWorldConfig {
    std::vector<RigidBody> bodies;
    // For each body.
    std::vector<std::string> body_layers;
    std::vector<std::vector<Point>> corners;  // only for polygons
    std::vector<RigidJoint> joints;
    Point gravity;
};
Result<RigidWorldConfig, SimError> build_rigid_world(const PartNode& part);
Result<std::vector<Point>, SimError> read_polygon_corners(const PartNode& body);

}  // namespace stage
