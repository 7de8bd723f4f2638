// The configuration of a particle system at one moment. Lengths are in pixels with y pointing down, angles in
// degrees, and times in seconds.
#pragma once

#include <memory>
#include <optional>
#include <variant>
#include <vector>

#include "stage-core/camera.h"
#include "stage-core/value/value.h"
#include "stage-kinds/simulations.h"
#include "stage-sim/error.h"

namespace stage {

constexpr uint32_t max_particles = 1'000'000;

// Ways to draw particles away from their actual positions.
struct WaveMotion {
    double amplitude, wavelength, frequency;
    bool operator==(const WaveMotion&) const = default;
};
struct StarPulse {
    double frequency, phase;
    bool operator==(const StarPulse&) const = default;
};
using ShapeMotion = std::variant<std::monostate, WaveMotion, StarPulse>;

struct PointEmitter {
    bool operator==(const PointEmitter&) const = default;
};
struct LineEmitter {
    Vec3 end;  // relative to the emitter's position
    bool operator==(const LineEmitter&) const = default;
};
struct BoxEmitter {
    Vec3 extent;  // around the position
    bool operator==(const BoxEmitter&) const = default;
};
struct SphereEmitter {
    double radius;
    bool operator==(const SphereEmitter&) const = default;
};
struct PathEmitter {
    std::vector<Vec3> points;
    bool operator==(const PathEmitter&) const = default;
};
struct GridEmitter {
    std::vector<Rgba> colors;  // colours of the cells, row by row; empty: white
    double width, height;
    uint32_t columns, rows;
    bool operator==(const GridEmitter&) const = default;
};
using EmitterShape =
    std::variant<PointEmitter, LineEmitter, BoxEmitter, SphereEmitter, PathEmitter, GridEmitter>;

struct Emitter {
    EmitterShape shape;
    Vec3 position;
    double rate = 120;  // particles per second
    double lifetime = 2;
    double direction = 0;  // 0 is to the right, 90 down
    double elevation = 0;  // towards the viewer
    double spread = 0;     // on both sides of the direction
    double speed = 100, speed_variation = 0;
    bool operator==(const Emitter&) const = default;
};

struct Burst {
    double time = 0;
    uint32_t count = 0;
    bool operator==(const Burst&) const = default;
};

struct Turbulence {
    double wavelength, strength;
    bool operator==(const Turbulence&) const = default;
};
struct Attractor {
    Vec3 center;
    double strength;  // repels if negative
    bool operator==(const Attractor&) const = default;
};
struct Vortex {
    Vec3 center, axis;
    double strength;
    bool operator==(const Vortex&) const = default;
};
using ForceField = std::variant<Turbulence, Attractor, Vortex>;

struct CollisionPlane {
    Vec3 point, normal;
    double bounce, slide;  // how much speed remains across and along the plane
    bool operator==(const CollisionPlane&) const = default;
};

// The look of a particle at a fraction of its life.
struct LifetimeKey {
    Rgba color = {1, 1, 1, 1};
    double offset = 0, size = 3, opacity = 1, rotation = 0;
    bool operator==(const LifetimeKey&) const = default;
};

struct ParticleLook {
    enum class Kind : uint8_t { Dot, Circle, Streak, Fragment, Layer };
    Kind kind = Kind::Dot;
    uint32_t columns = 0, rows = 0;  // for Fragment
    double trail = 0;                // for Streak: how many seconds of motion it shows
    bool operator==(const ParticleLook&) const = default;
};

// An acceleration for each pixel of the canvas, row by row.
struct FlowMap {
    std::shared_ptr<const std::vector<Point>> cells;
    uint32_t columns = 0, rows = 0;
    bool operator==(const FlowMap& other) const;
};

struct ParticleSystemConfig {
    ShapeMotion shape_motion;
    double size_variation = 0;
    double spin = 0;     // degrees per second
    double scatter = 0;  // pixels
    double twist = 0;    // degrees per 100 pixels of height
    double wobble = 0, wobble_frequency = 0;
    std::optional<CameraSpec> view;  // unset if flat
    std::vector<Burst> bursts;
    Emitter emitter;
    std::vector<ForceField> forces;
    std::vector<CollisionPlane> planes;
    Vec3 gravity, wind;
    double drag = 0;
    std::vector<LifetimeKey> lifetime_curve = {LifetimeKey()};
    ParticleLook look;
    std::optional<FlowMap> flow_map;
    uint32_t seed = 1;
    bool additive = false;
    bool operator==(const ParticleSystemConfig&) const = default;
};
ParticleSystemConfig new_sim_config();

// Returns the first rule that is broken as an error.
Result<void, SimError> check_sim_config(const ParticleSystemConfig& config);

}  // namespace stage
