/*
 * Works out how particles look at a step without changing their state. sample_particles splits
 * them into ranges that run in parallel, and show takes each through ballistic flight if asked,
 * scatter, the shape's motion, twist and wobble, before the lifetime curve sets colour, size and
 * rotation. Each stage starts from the position that the last one left, so their order matters.
 * The threads share two atomic flags and otherwise write only to their own samples.
 */
#include "stage-sim/sample.h"

#include <atomic>

#include "base/match.h"
#include "base/parallel.h"
#include "stage-sim/motion/random.h"
#include "stage-sim/step.h"
#include "stage-sim/vec.h"

namespace stage {
namespace {

// A copy of a particle, which is scattered and moved before it is drawn.
struct Shown {
    const ParticleSystemConfig& config;
    uint64_t key;
    double age;
    Vec3 p, v;
    double scale = 1;

    double draw(SimStream stream) const { return sim_random(key, stream); }
};

void scatter(Shown& s) {
    double by = s.config.scatter;
    if (by == 0) return;
    // The draw doesn't depend on the age, so a particle keeps its offset for life instead of
    // jittering.
    s.p.x += by * (2 * s.draw(SimStream::ScatterX) - 1);
    s.p.y += by * (2 * s.draw(SimStream::ScatterY) - 1);
    s.p.z += by * (2 * s.draw(SimStream::ScatterZ) - 1);
}

void apply(std::monostate, Shown&) {}
void apply(const WaveMotion& wave, Shown& s) {
    double phase = full_turn * (s.age * wave.frequency + (s.p.x + 0.5 * s.p.y) / wave.wavelength);
    s.p.y += wave.amplitude * std::sin(phase);
    s.p.z += wave.amplitude * std::cos(phase);
    // The derivative of the sway in y by age, with the position in the phase held fixed.
    s.v.y += full_turn * wave.frequency * wave.amplitude * std::cos(phase);
}
// Particles swell out from the emitter and snap back, each at its own pace.
void apply(const StarPulse& pulse, Shown& s) {
    double turns = s.age * pulse.frequency + pulse.phase / 360 + s.draw(SimStream::StarPulse);
    double part = turns - std::floor(turns);
    // Grows from 0.1 to almost 2 within a turn and then drops back; half a turn gives 0.575.
    s.scale = 1.9 * part * part + 0.1;
    Vec3 center = s.config.emitter.position, away = s.p - center;
    // The product rule: the first term is the derivative of the scale times the distance from the
    // centre. It needs the position from before the scaling.
    s.v = away * (3.8 * pulse.frequency * part) + s.v * s.scale;
    s.p = center + away * s.scale;
}

// Turns the particle around the vertical line through the emitter.
void twist(Shown& s) {
    if (s.config.twist == 0) return;
    Vec3 center = s.config.emitter.position, away = s.p - center;
    // The angle grows with the distance in y: a twist of 90 turns a particle 50 units from the
    // emitter's level by 45 degrees.
    double angle = radians(s.config.twist * away.y / 100), c = std::cos(angle), sn = std::sin(angle);
    s.p.x = center.x + away.x * c + away.z * sn;
    s.p.z = center.z + away.z * c - away.x * sn;
}

void wobble(Shown& s) {
    double by = s.config.wobble, frequency = s.config.wobble_frequency;
    if (by == 0) return;
    // The random part keeps particles of the same age from swaying in unison.
    double phase = full_turn * (s.age * frequency + s.draw(SimStream::Wobble));
    s.p.x += by * std::sin(phase);
    s.v.x += by * full_turn * frequency * std::cos(phase);
}

LifetimeKey between(const LifetimeKey& a, const LifetimeKey& b, double f) {
    auto blend = [f](double from, double to) { return from + (to - from) * f; };
    auto part = [&](float from, float to) { return float(blend(from, to)); };
    return {{part(a.color.r, b.color.r), part(a.color.g, b.color.g), part(a.color.b, b.color.b),
             part(a.color.a, b.color.a)},
            0,
            blend(a.size, b.size),
            blend(a.opacity, b.opacity),
            blend(a.rotation, b.rotation)};
}

// The curve must have at least one key, with offsets in ascending order. Outside their range, the
// first or last key holds.
LifetimeKey curve_at(const std::vector<LifetimeKey>& curve, double t) {
    size_t passed = 0;
    while (passed < curve.size() && curve[passed].offset <= t) ++passed;
    if (passed == 0) return curve.front();
    if (passed == curve.size()) return curve.back();
    const LifetimeKey &a = curve[passed - 1], &b = curve[passed];
    // With keys at 0.2 and 0.6, 0.3 gives a quarter. Keys with equal offsets are passed together,
    // so the divisor is above 0.
    return between(a, b, (t - a.offset) / (b.offset - a.offset));
}

Rgba tint(Rgba particle, const LifetimeKey& key) {
    return {key.color.r * particle.r, key.color.g * particle.g, key.color.b * particle.b,
            float(double(particle.a) * key.color.a * key.opacity)};
}

// Returns false if the particle's numbers have overflowed.
bool show(const ParticleState& particle, const ParticleSystemConfig& config, double age, bool ballistic,
          ParticleSample& sample) {
    // The same key as at birth, but the streams used here differ from those of make_particle, so
    // the draws are independent of position and speed.
    uint64_t key = particle_key(config.seed, particle.birth_step, particle.id);
    Shown s{config, key, age, particle.position, particle.velocity};
    if (ballistic) {
        Vec3 steady = config.gravity + config.wind;
        // Constant acceleration from birth, so the state must still be that of birth: speed 10,
        // acceleration 4 and age 2 give a distance of 28. The position comes first because it
        // needs the initial velocity.
        s.p = s.p + (s.v + steady * (age / 2)) * age;
        s.v = s.v + steady * age;
    }
    scatter(s);
    match(config.shape_motion, [&](const auto& motion) { apply(motion, s); });
    twist(s);
    wobble(s);
    if (!is_finite(s.p) || !is_finite(s.v)) return false;

    // The caller has made sure that the lifetime exceeds the age, so this stays below 1.
    LifetimeKey look = curve_at(config.lifetime_curve, age / particle.lifetime);
    double variation = config.size_variation;
    if (variation != 0) look.size *= 1 + variation * (2 * s.draw(SimStream::Size) - 1);
    sample = {tint(particle.color, look),       particle.id, s.p, s.v, look.size * s.scale,
              age * config.spin + look.rotation};
    return true;
}

constexpr uint64_t nobody = UINT64_MAX;  // no system runs long enough to emit this many

}  // namespace

Result<ParticleFrame, SimError> sample_particles(std::span<const ParticleState> particles,
                                                 const ParticleSystemConfig& config, uint32_t step,
                                                 bool ballistic) {
    std::vector<ParticleSample> samples(particles.size());
    std::atomic<bool> lost = false, dead = false;
    parallel_ranges(particles.size(), 512, [&](size_t first, size_t last) {
        for (size_t i = first; i < last; ++i) {
            // Unsigned, so no particle may be born after `step`.
            double age = step_time(step - particles[i].birth_step);
            if (!(particles[i].lifetime > age)) {
                // Only marked here, because erasing would move samples that other threads are
                // writing. They are removed once all ranges are done, which keeps the order of the
                // rest.
                samples[i].id = nobody;
                dead = true;
            } else if (!show(particles[i], config, age, ballistic, samples[i])) {
                lost = true;
            }
        }
    });
    // A single overflow fails the whole frame.
    if (lost) return sim_fail("입자 계산 범위 초과");
    if (dead) std::erase_if(samples, [](const ParticleSample& sample) { return sample.id == nobody; });
    return ParticleFrame{config.view, std::move(samples), config.look, config.additive};
}

}  // namespace stage
