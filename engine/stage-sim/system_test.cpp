/*
 * Runs whole particle systems and compares the results with numbers worked out by hand, or with
 * each other. Most tests go through step_particle_system, which asks a function for the
 * configuration at each step, so a test can vary it over time, count the calls or make it fail.
 * The display test instead hands a single particle straight to sample_particles. A state carries
 * live particles and snapshots from call to call, so the order of the steps within a test is part
 * of what it checks.
 */
#include "stage-sim/system.h"

#include <gmock/gmock.h>

#include <cstring>

#include "base/parallel.h"
#include "stage-sim/motion/sine.h"
#include "stage-sim/setup/presets.h"
#include "stage-sim/step.h"
#include "stage-sim/vec.h"

namespace stage {
namespace {

using Config = ParticleSystemConfig;

ConfigAt always(Config config) {
    // Every call returns the same shared configuration, so long runs don't copy it at each step.
    auto shared = std::make_shared<const Config>(std::move(config));
    return [shared](double) -> Result<SharedSimConfig, SimError> { return shared; };
}

template <class T>
std::string error_of(const Result<T, SimError>& result) {
    return result ? "" : fmt_sim_error(result.error());
}

// The particles at a step, reached in the given way.
std::vector<ParticleSample> particles_at(ParticleSystemState& state, uint32_t step, const ConfigAt& config) {
    // The key is always 0, so a state can't notice that the configuration has changed. Tests that
    // change the past have to clear it themselves.
    auto frame = step_particle_system(state, 0, step, config);
    EXPECT_TRUE(frame) << error_of(frame);
    return frame ? frame->samples : std::vector<ParticleSample>();
}
std::vector<ParticleSample> particles_at(uint32_t step, const ConfigAt& config) {
    ParticleSystemState state;
    return particles_at(state, step, config);
}

// Uses everything that can move or draw a particle, with a changing rate.
Result<SharedSimConfig, SimError> busy(double time) {
    Config c = *build_sim_preset("playground", 200, 100, 7);
    // The rate depends on nothing but the time, between 1000 and 5000 per second. Otherwise a
    // replay couldn't give the same particles.
    c.emitter.rate = 3000 + 2000 * std::sin(time);
    c.emitter.lifetime = 1.3;
    c.forces.push_back(Turbulence{30, 50});
    // The second burst falls on step 60, where a snapshot is taken too.
    c.bursts = {{0, 100}, {0.5, 700}, {1.7, 10}};
    c.drag = 0.3;
    c.shape_motion = StarPulse{1, 20};
    c.scatter = c.twist = c.wobble = c.wobble_frequency = 3;
    c.size_variation = 0.5;
    return std::make_shared<const Config>(std::move(c));
}

TEST(ParticleSystem, StepOfATime) {
    EXPECT_EQ(sim_step_at(0), 0u);
    EXPECT_EQ(sim_step_at(123 / 120.0), 123u);
    // The largest double below step 2 must still belong to step 1, however close it is.
    EXPECT_EQ(sim_step_at(std::nextafter(2 / 120.0, 0)), 1u);
    // This is 2^32 - 2, so that the step after it still fits in 32 bits.
    EXPECT_EQ(sim_step_at(max_sim_time), 4294967294u);
    for (double time : {-1e-9, std::nextafter(max_sim_time, 1e9), double(NAN)}) {
        EXPECT_EQ(error_of(sim_step_at(time)), "시각이 고정 간격 범위를 벗어났다");
    }
}

TEST(ParticleSystem, EveryWayToAStepShowsTheSameBits) {
    auto same = [](const std::vector<ParticleSample>& a, const std::vector<ParticleSample>& b) {
        // The sizes come first, because memcmp reads as many bytes as the first list has. Unlike
        // ==, it also tells 0.0 from -0.0.
        return a.size() == b.size() && std::memcmp(a.data(), b.data(), a.size() * sizeof(a[0])) == 0;
    };
    std::vector<std::vector<ParticleSample>> played;
    ParticleSystemState state;
    set_parallel_threads(1);
    // The reference takes one step per call on a single thread. The runs below use eight, so the
    // result may not depend on how the work is divided.
    for (uint32_t step = 0; step <= 300; ++step) played.push_back(particles_at(state, step, busy));
    set_parallel_threads(8);
    ASSERT_GT(played[300].size(), 3000u);
    // The order covers the different starts: 300 is live already, 299 goes back to snapshot 240,
    // 59 lies before the first snapshot and starts over, and 180 is a snapshot itself. For 244,
    // snapshot 240 is ahead of the live particles at step 0.
    for (uint32_t step : {300u, 299u, 61u, 59u, 180u, 0u, 244u, 60u}) {
        EXPECT_TRUE(same(particles_at(state, step, busy), played[step])) << "sought " << step;
        EXPECT_TRUE(same(particles_at(step, busy), played[step])) << "fresh " << step;
    }
    set_parallel_threads(0);
}

TEST(ParticleSystem, SeekingCostsLessThanAReplay) {
    Config config = new_sim_config();
    // A snapshot costs 88 * 200,000 + 40 bytes, about 17.6 million. Three fit into 64 MiB and a
    // fourth doesn't.
    config.bursts = {{0, 200'000}};  // three snapshots fill the memory for them
    config.emitter.lifetime = 1000;
    int steps = 0;
    // A run asks for one configuration at its start and one for each step, so the calls measure
    // the steps plus one.
    ConfigAt counted = [&, inner = always(config)](double time) { return ++steps, inner(time); };
    ParticleSystemState state;
    // Of the eight snapshots taken on the way, 240, 420 and 480 remain.
    particles_at(state, 480, counted);
    EXPECT_LE(state.snapshot_bytes, 64u << 20);
    for (uint32_t step : {479u, 430u, 300u}) {
        steps = 0;
        particles_at(state, step, counted);
        EXPECT_LE(steps, int(step) / 2) << step;
    }
    // Going back keeps the snapshots of later times.
    steps = 0;
    particles_at(state, 479, counted);
    // Snapshot 420 is still there, while the live particles are at 300. That makes one call for
    // the start and 59 for the steps up to 479.
    EXPECT_LE(steps, 60);
    // A different document starts from scratch.
    steps = 0;
    EXPECT_TRUE(step_particle_system(state, 1, 60, counted));
    // The other key drops all snapshots, even the one at 420, so this is one call for the start
    // and 60 steps.
    EXPECT_EQ(steps, 61);
}

TEST(ParticleSystem, Emission) {
    auto counts = [](Config config, std::vector<uint32_t> steps) {
        ParticleSystemState state;
        std::vector<size_t> counts;
        for (uint32_t step : steps) counts.push_back(particles_at(state, step, always(config)).size());
        return counts;
    };
    Config config = new_sim_config();
    config.emitter.rate = 60;
    // 60 per second is half a particle per step. The remainder is carried over, so one appears at
    // every second step.
    EXPECT_EQ(counts(config, {0, 1, 2, 3, 4}), (std::vector<size_t>{0, 0, 1, 1, 2}));
    config.emitter.rate = 1e6;
    // 1e6 / 120 is 8333 with a remainder of 40. After three steps the remainders add up to 120,
    // which is one more particle: 25,000 instead of 24,999.
    EXPECT_EQ(counts(config, {1, 2, 3, 4}), (std::vector<size_t>{8333, 16666, 25000, 33333}));
    config.emitter.rate = 0;
    config.emitter.lifetime = 1;
    config.bursts = {{0, 3}, {10 / 120.0, 5}};
    // A lifetime of 1 second is 120 steps: the first three are gone at step 120 and the other five
    // at 130. The last entry goes back to step 10, where all eight must return.
    EXPECT_EQ(counts(config, {0, 9, 10, 119, 120, 129, 130, 10}),
              (std::vector<size_t>{3, 3, 8, 8, 5, 5, 0, 8}));

    // The cells of a grid are filled in turn, continuing from burst to burst.
    config.emitter.shape = GridEmitter{{{1, 0, 0, 1}, {0, 1, 0, 1}}, 20, 10, 2, 1};
    config.emitter.speed = 0;
    auto cells = particles_at(10, always(config));
    ASSERT_EQ(cells.size(), 8u);
    for (size_t i = 0; i < cells.size(); ++i) {
        EXPECT_EQ(cells[i].id, i);
        // Two cells share a width of 20, so their middles are 5 to the left and right of the
        // emitter. The second burst starts with id 3, in the right cell.
        EXPECT_EQ(cells[i].position, (Vec3{i % 2 ? 5.0 : -5.0, 0, 0}));
        EXPECT_EQ(cells[i].color.g, i % 2);
    }
}

TEST(ParticleSystem, ForcesAndPlanes) {
    // What happens within a second to a particle that starts at rest at the origin.
    auto fate = [](auto change) {
        Config config = new_sim_config();
        // These are set before the change, so that a case can give the particle a speed again.
        config.emitter.rate = config.emitter.speed = 0;
        config.bursts = {{0, 1}};
        change(config);
        return particles_at(120, always(config)).at(0);
    };
    ParticleSample fall = fate([](Config& c) { c.gravity = {0, 120, 0}; });
    EXPECT_NEAR(fall.velocity.y, 120, 1e-9);
    // After step k the speed is k, and the position grows by k / 120. The sum for 1 to 120 is 120
    // * 121 / 2 / 120 = 60.5.
    EXPECT_NEAR(fall.position.y, 60.5, 1e-9);  // the speed changes first, then the position
    ParticleSample slowed = fate([](Config& c) { c.emitter.speed = 100, c.drag = 2; });
    // Drag is an exact exponential decay, not a small subtraction at each step, which would miss
    // this tolerance.
    EXPECT_NEAR(slowed.velocity.x, 100 * std::exp(-2), 1e-9);
    ParticleSample resting = fate([](Config& c) {
        c.emitter.speed = 100;
        c.gravity = {0, 120, 0};
        // The normal has a length of 3, which must not change the result. With no bounce and full
        // slide the particle comes to rest on the plane but keeps moving along it.
        c.planes = {{{0, 10, 0}, {0, -3, 0}, 0, 1}};
    });
    EXPECT_NEAR(resting.position.x, 100, 1e-9);
    EXPECT_NEAR(resting.position.y, 10, 1e-9);
    EXPECT_NEAR(resting.velocity.y, 0, 1e-9);
    ParticleSample bounced = fate([](Config& c) {
        c.emitter.speed = 100;
        c.emitter.direction = 90;
        c.planes = {{{0, 50, 0}, {0, -1, 0}, 0.5, 1}};
    });
    // The plane is reached after half a second at a speed of 100, and half of that remains, now
    // upwards.
    EXPECT_NEAR(bounced.velocity.y, -50, 1e-9);
    ParticleSample drawn = fate([](Config& c) { c.forces = {Attractor{{1e6, 0, 0}, 12}}; });
    // The pull is the full strength even a million pixels away, so it doesn't weaken with
    // distance.
    EXPECT_NEAR(drawn.velocity.x, 12, 1e-6);
    ParticleSample swirled = fate([](Config& c) { c.forces = {Vortex{{0, 0, 9}, {0, 0, 1}, 12}}; });
    // There is no direction to turn in here, and the result must be exactly zero rather than NaN.
    // The centre is at z = 9, so what counts is the distance from the axis, not from the centre.
    EXPECT_EQ(swirled.velocity, Vec3{});  // on the axis
    ParticleSample swept = fate([](Config& c) {
        c.flow_map = FlowMap{std::make_shared<const std::vector<Point>>(4, Point{0, 1}), 2, 2};
        c.emitter.position = {1, 1, 0};
    });
    EXPECT_NEAR(swept.velocity.y, 1, 1e-9);
}

TEST(ParticleSystem, SineOfTurns) {
    for (double x = -3; x < 3; x += 0.0137) {
        Lanes turns{x, x + 1000, 0.25, -0.25};
        sin_of_turns(turns);
        EXPECT_NEAR(turns[0], std::sin(full_turn * x), 4e-15);
        // Whole turns don't change the sine, but near 1000 a double is rounded more coarsely, so
        // the tolerance is wider.
        EXPECT_NEAR(turns[1], std::sin(full_turn * x), 1e-12);
        EXPECT_NEAR(turns[2], 1, 1e-15);
        EXPECT_NEAR(turns[3], -1, 1e-15);
    }
}

TEST(ParticleSystem, LimitsAndFaults) {
    ParticleSystemState state;
    Config config = new_sim_config();
    config.emitter.lifetime = 1000;
    config.bursts = {{0, 1}, {0.1, 1'000'000}};
    auto text = [&](uint32_t step) { return error_of(step_particle_system(state, 0, step, always(config))); };
    // 0.1 seconds is step 12, where the burst and the particle that is already there exceed the
    // limit by one.
    EXPECT_EQ(text(12), "동시 입자 100만 개 초과");
    EXPECT_FALSE(state.live);
    EXPECT_EQ(text(11), "");
    // Particles that die in time make room, even if they live for less time than lies between two snapshots.
    config.emitter.lifetime = 0.01;
    config.emitter.rate = 0;
    config.bursts = {{0.1, 900'000}, {0.2, 900'000}};
    // The lifetime is 1.2 steps, so the first burst is long dead at step 24, but its particles are
    // still in the list. They only make room because the run catches up before it emits the second
    // burst.
    EXPECT_EQ(text(24), "");

    config.bursts = {{0, 1}};
    config.emitter.lifetime = 1000;
    config.gravity = {1e308, 0, 0};
    state = {};
    // Each step adds 1e308 / 120 to the speed, which exceeds the range of a double after about 216
    // steps.
    EXPECT_EQ(text(300), "입자 적분 범위 초과");
    EXPECT_FALSE(state.live);

    // An error in a later step neither hides an earlier one nor affects the steps before it.
    auto broken = checked_config_at([&](double time) -> Result<SharedSimConfig, std::string> {
        Config c = new_sim_config();
        if (time >= 3) return fail("끝");
        if (time >= 2) c.emitter.rate = -1;
        return std::make_shared<const Config>(c);
    });
    state = {};
    EXPECT_EQ(error_of(step_particle_system(state, 0, 239, broken)), "");
    // Step 240 is at 2 seconds, where the rate becomes negative. Step 239 before it had to
    // succeed.
    EXPECT_EQ(error_of(step_particle_system(state, 0, 240, broken)),
              "방출기 위치·수명·방출률·방향·속도 범위 오류");
    EXPECT_EQ(error_of(broken(3)), "표본 계산 실패: 끝");
}

TEST(ParticleSystem, DisplayMotions) {
    ParticleState particle;
    particle.lifetime = 2;
    particle.position = {50, 100, 10};
    Config config = new_sim_config();
    config.emitter.position = {50, 0, 0};
    auto shown = [&](uint32_t step, bool ballistic = false) {
        // Nothing is integrated here: the particle stays as it is, and the step only determines
        // its age.
        auto frame = sample_particles(std::vector{particle}, config, step, ballistic);
        return frame->samples.at(0);
    };
    config.twist = 90;
    // The particle is 100 pixels below the emitter, so it turns by 90 degrees around the vertical
    // axis. Its offset of 10 in depth becomes one of 10 to the right.
    EXPECT_NEAR(shown(0).position.x, 60, 1e-9);
    EXPECT_NEAR(shown(0).position.z, 0, 1e-9);
    config.twist = 0;

    config.lifetime_curve = {{{1, 0, 0, 1}, 0.25, 10, 1, 0}, {{0, 0, 1, 1}, 0.75, 20, 0.5, 90}};
    config.spin = 10;
    EXPECT_EQ(shown(0).size, 10);
    EXPECT_EQ(shown(60).size, 10);  // exactly at the key
    // At 1 second, half of its life, the particle is midway between the keys: size 15, opacity
    // 0.75 and rotation 45, plus 10 degrees of spin.
    EXPECT_EQ(shown(120), (ParticleSample{{0.5, 0, 0.5, 0.75}, 0, particle.position, {}, 15, 55}));
    EXPECT_EQ(shown(200).size, 20);
    // At step 240 the age equals the lifetime, and the particle is already gone.
    EXPECT_TRUE(sample_particles(std::vector{particle}, config, 240, false)->samples.empty());

    // The pulse goes from a tenth to twice the distance.
    config.shape_motion = StarPulse{1, 0};
    double low = 1e9, high = 0;
    for (uint32_t step = 0; step < 120; ++step) {
        low = std::min(low, shown(step).position.y);
        high = std::max(high, shown(step).position.y);
    }
    EXPECT_NEAR(low, 10, 0.1);
    // The tolerance is wider than for the low end because the steps may miss the exact peak.
    EXPECT_NEAR(high, 200, 4);
    config.shape_motion = {};

    config.gravity = {0, 10, 0};
    config.wind = {2, 0, 0};
    particle.velocity = {1, 0, 0};
    // After 1 second the velocity adds 1 and the wind 2 / 2 to x, and gravity adds 10 / 2 to y.
    // Unlike in a stepped run, this is the exact parabola.
    EXPECT_EQ(shown(120, true).position, (Vec3{52, 105, 10}));
    config.scatter = 1e308;
    config.wobble = 1e308;
    particle.position.x = 1.7e308;
    bool lost = false;
    for (uint32_t step = 0; step < 120; ++step) {
        lost |=
            error_of(sample_particles(std::vector{particle}, config, step, false)) == "입자 계산 범위 초과";
    }
    // The offsets change with time and only overflow when they push the position past the largest
    // double, so one failing step out of 120 is enough.
    EXPECT_TRUE(lost);
}

}  // namespace
}  // namespace stage
