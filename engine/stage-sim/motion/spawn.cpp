/*
 * Creates the particles that an emitter releases in one step. spawn_particles checks the limit and
 * has make_particle build one particle for each new id. Random numbers come from a key of seed,
 * birth step and id instead of a running generator, so a particle doesn't depend on those made
 * before it. The overloads of place choose a position relative to the emitter, one for each shape.
 */
#include <algorithm>

#include "base/match.h"
#include "stage-sim/motion/motion.h"
#include "stage-sim/motion/random.h"
#include "stage-sim/vec.h"

namespace stage {
namespace {

// Three random numbers that determine a place in the emitter.
struct Draws {
    double a, b, c;
};

Vec3 place(const PointEmitter&, const Draws&, uint64_t) {
    return {};
}
Vec3 place(const LineEmitter& line, const Draws& draw, uint64_t) {
    return line.end * draw.a;
}
Vec3 place(const BoxEmitter& box, const Draws& draw, uint64_t) {
    // Centred on the emitter: an extent of 200 and a draw of 0.75 give 50.
    return {(draw.a - 0.5) * box.extent.x, (draw.b - 0.5) * box.extent.y, (draw.c - 0.5) * box.extent.z};
}
// Evenly distributed: without the cube root, particles would crowd at the centre.
Vec3 place(const SphereEmitter& sphere, const Draws& draw, uint64_t) {
    // An even height between -1 and 1 spreads directions evenly over the sphere; `ring` is the
    // radius of the circle at that height.
    double height = 2 * draw.a - 1, ring = std::sqrt(1 - height * height), turn = full_turn * draw.b;
    return Vec3{ring * std::cos(turn), ring * std::sin(turn), height} * (sphere.radius * std::cbrt(draw.c));
}
Vec3 place(const PathEmitter& path, const Draws& draw, uint64_t) {
    // Needs at least two points. Each segment is equally likely, however long it is: with four
    // points, a draw of 0.5 gives 1.5, halfway between points 1 and 2.
    double at = draw.a * double(path.points.size() - 1);
    size_t i = std::min(path.points.size() - 2, size_t(at));
    return path.points[i] + (path.points[i + 1] - path.points[i]) * (at - double(i));
}
Vec3 place(const GridEmitter& grid, const Draws&, uint64_t cell) {
    // Cells count along the rows: with 4 columns, cell 5 is column 1 of row 1, and a width of 100
    // puts its centre at -12.5.
    double column = double(cell % grid.columns), row = double(cell / grid.columns);
    return {grid.width * ((column + 0.5) / grid.columns - 0.5), grid.height * ((row + 0.5) / grid.rows - 0.5),
            0};
}

ParticleState make_particle(const ParticleSystemConfig& config, uint32_t step, uint64_t id) {
    const Emitter& emitter = config.emitter;
    const uint64_t key = particle_key(config.seed, step, id);
    const Draws draws{sim_random(key, SimStream::First), sim_random(key, SimStream::Second),
                      sim_random(key, SimStream::Third)};
    const GridEmitter* grid = std::get_if<GridEmitter>(&emitter.shape);
    // Cells are filled in turn, over and over.
    const uint64_t cell = grid ? id % (uint64_t(grid->columns) * grid->rows) : 0;

    ParticleState particle;
    // Colours that aren't empty must have one entry for each cell, row by row, as
    // build_colour_grid returns them.
    if (grid && !grid->colors.empty()) particle.color = grid->colors[cell];
    particle.id = id;
    particle.lifetime = emitter.lifetime;
    particle.birth_step = step;
    particle.position =
        emitter.position + match(emitter.shape, [&](const auto& shape) { return place(shape, draws, cell); });

    // The spread goes to both sides: direction 90 with spread 30 gives 60 to 120 degrees.
    double azimuth =
        radians(emitter.direction + emitter.spread * (2 * sim_random(key, SimStream::Azimuth) - 1));
    double elevation = radians(emitter.elevation);
    double speed =
        emitter.speed * (1 + emitter.speed_variation * (2 * sim_random(key, SimStream::Speed) - 1));
    particle.velocity = Vec3{std::cos(azimuth) * std::cos(elevation), std::sin(azimuth) * std::cos(elevation),
                             std::sin(elevation)} *
                        speed;
    return particle;
}

}  // namespace

Result<void, SimError> spawn_particles(std::vector<ParticleState>& particles, uint64_t& emitted,
                                       const ParticleSystemConfig& config, uint32_t step, uint64_t count) {
    // `count` is compared alone first, because a huge one could make the sum wrap around and pass.
    if (count > max_particles || particles.size() + count > max_particles) {
        return sim_fail("동시 입자 100만 개 초과");
    }
    for (uint64_t i = 0; i < count; ++i) particles.push_back(make_particle(config, step, emitted++));
    return {};
}

}  // namespace stage
