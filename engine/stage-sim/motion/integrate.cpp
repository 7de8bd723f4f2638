/*
 * Advances particles through a run of consecutive steps, with one configuration for each step. The
 * configurations are first turned into precomputed values, which the threads share while each
 * works on its own blocks of particles. In a step, a particle gathers its acceleration, changes
 * its velocity, moves, and is then pushed out of the planes. Threads report overflow and expiry
 * through two flags, and expired particles are erased only after the parallel part is done.
 */
#include <algorithm>
#include <atomic>
#include <span>

#include "base/match.h"
#include "base/parallel.h"
#include "stage-sim/motion/motion.h"
#include "stage-sim/motion/random.h"
#include "stage-sim/motion/sine.h"
#include "stage-sim/step.h"
#include "stage-sim/vec.h"

namespace stage {
namespace {

constexpr double step_length = 1 / sim_steps_per_second;

// Returns 0 if the direction has no length.
Vec3 toward(Vec3 way, double strength) {
    double size = length(way);
    return size > 0 ? way * (strength / size) : Vec3{};
}

// Everything about a step that doesn't depend on the particle, computed in advance.
struct StepForces {
    StepForces(const ParticleSystemConfig& config, uint32_t step)
        : config(config), steady(config.gravity + config.wind), kept(std::exp(-config.drag * step_length)) {
        uint64_t key = system_key(config.seed);
        // Time is used as an angle in radians: the field drifts by one radian a second.
        drift = Lanes{sim_random(key, SimStream::First), sim_random(key, SimStream::Second),
                      sim_random(key, SimStream::Third)} +
                step_time(step) / full_turn;
        // The order matches config.planes, since move() uses one index for both. A normal without
        // length stays zero, which makes every depth 0, so that plane never acts.
        for (const CollisionPlane& plane : config.planes) {
            normals.push_back(toward(plane.normal, 1));
        }
    }

    const ParticleSystemConfig& config;
    Vec3 steady;
    double kept;  // how much of the speed remains after drag
    Lanes drift;  // of the turbulence, in turns
    std::vector<Vec3> normals;
};

Vec3 push(const Turbulence& force, const StepForces& step, Vec3 p) {
    // Each component depends on a different coordinate (x on y, y on z, z on x), so the field
    // swirls without sources or sinks. Moving by one wavelength adds one full turn.
    Lanes wave = step.drift + Lanes{p.y, p.z, p.x, 0} / force.wavelength;
    sin_of_turns(wave);
    return Vec3{wave[0], wave[1], wave[2]} * force.strength;
}
Vec3 push(const Attractor& force, const StepForces&, Vec3 p) {
    return toward(force.center - p, force.strength);
}
Vec3 push(const Vortex& force, const StepForces&, Vec3 p) {
    return toward(cross(force.axis, p - force.center), force.strength);
}

Vec3 flow_at(const FlowMap& map, Vec3 p) {
    // Written as a negated test so that NaN also ends here, before the conversion to size_t. With
    // 10 columns, (2.7, 1.2) reads cell 2 + 10 * 1 = 12.
    if (!(p.x >= 0 && p.x < map.columns && p.y >= 0 && p.y < map.rows)) return {};
    Point flow = (*map.cells)[size_t(p.x) + size_t(map.columns) * size_t(p.y)];
    return {flow.x, flow.y, 0};
}

void collide(ParticleState& particle, const CollisionPlane& plane, Vec3 normal) {
    double depth = dot(normal, particle.position - plane.point);
    if (!(depth < 0)) return;
    particle.position = particle.position - normal * depth;
    double across = dot(particle.velocity, normal);
    if (across >= 0) return;
    // Along the surface the speed is multiplied by slide, and across it is reversed and multiplied
    // by bounce. With normal (0, 1, 0), slide 0.5 and bounce 0.2, the velocity (4, -10, 0) becomes
    // (2, -5, 0) + (0, 7, 0) = (2, 2, 0).
    particle.velocity = particle.velocity * plane.slide - normal * (across * (plane.slide + plane.bounce));
}

void move(ParticleState& particle, const StepForces& step) {
    const ParticleSystemConfig& config = step.config;
    Vec3 acceleration = step.steady;
    if (config.flow_map) acceleration = acceleration + flow_at(*config.flow_map, particle.position);
    for (const ForceField& force : config.forces) {
        acceleration =
            acceleration + match(force, [&](const auto& f) { return push(f, step, particle.position); });
    }
    // The position below uses the velocity that is already updated; swapping the two lines would
    // change the motion.
    particle.velocity = (particle.velocity + acceleration * step_length) * step.kept;
    particle.position = particle.position + particle.velocity * step_length;
    for (size_t i = 0; i < config.planes.size(); ++i) collide(particle, config.planes[i], step.normals[i]);
}

// This many particles take each step together: their memory stays close, and the processor handles several at
// once.
constexpr size_t block = 64;

bool is_dead(const ParticleState& particle, uint32_t step) {
    return particle.lifetime <= step_time(step - particle.birth_step);
}

}  // namespace

Result<void, SimError> integrate_particles(std::vector<ParticleState>& particles, uint32_t step,
                                           const std::vector<SharedSimConfig>& configs) {
    std::vector<StepForces> steps;
    steps.reserve(configs.size());
    // The size is read before the element is added, so configuration i belongs to step + i.
    for (const SharedSimConfig& config : configs) steps.emplace_back(*config, step + uint32_t(steps.size()));
    const uint32_t end = step + uint32_t(steps.size());

    std::atomic<bool> lost = false, dead = false;
    parallel_ranges(particles.size(), block, [&](size_t first, size_t last) {
        for (size_t begin = first; begin < last; begin += block) {
            std::span few(&particles[begin], std::min(block, last - begin));
            for (uint32_t at = step; at < end; ++at) {
                for (ParticleState& particle : few) {
                    // The birth test must come first: the age is an unsigned difference, which
                    // would wrap for a particle that isn't born yet. A particle that expires by
                    // the end of this step isn't moved any more.
                    if (particle.birth_step <= at && !is_dead(particle, at + 1))
                        move(particle, steps[at - step]);
                }
            }
            // Numbers that have overflowed never become finite again.
            auto sound = [](const ParticleState& p) {
                return is_finite(p.position) && is_finite(p.velocity);
            };
            if (!std::ranges::all_of(few, sound)) lost = true;
            if (std::ranges::any_of(few, [&](const ParticleState& p) { return is_dead(p, end); }))
                dead = true;
        }
    });
    // On failure the particles have already been changed, and expired ones are still in the list.
    if (lost) return sim_fail("입자 적분 범위 초과");
    if (dead) std::erase_if(particles, [&](const ParticleState& particle) { return is_dead(particle, end); });
    return {};
}

}  // namespace stage
