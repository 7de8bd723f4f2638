// link: stage-sim
// Simulates 100,000 particles for 10 seconds, on one core and on all, and measures going back afterwards.
#include <chrono>
#include <cstdio>

#include "base/parallel.h"
#include "stage-sim/setup/presets.h"
#include "stage-sim/system.h"

using namespace stage;

namespace {

// Uses the steady clock, which doesn't jump when the system time is set.
double seconds(auto&& body) {
    auto start = std::chrono::steady_clock::now();
    body();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

}  // namespace

int main() {
    ParticleSystemConfig config = *build_sim_preset("playground", 1920, 1080, 1);
    config.forces.push_back(Turbulence{80, 45});
    // Nothing is emitted over time. One burst at 0 brings all the particles, and their lifetime of
    // 100 is far beyond the 10 seconds played.
    config.emitter.rate = 0;
    config.emitter.lifetime = 100;
    config.bursts = {{0, 100'000}};
    auto shared = std::make_shared<const ParticleSystemConfig>(config);
    // Gives the same shared configuration for every time, so no step has to build one.
    ConfigAt config_at = [&](double) -> Result<SharedSimConfig, SimError> { return shared; };

    for (size_t threads : {size_t(1), size_t(0)}) {
        set_parallel_threads(threads);
        // A new state for each thread count, so that the second run can't profit from the first.
        ParticleSystemState state;
        size_t drawn = 0;
        double played = seconds([&] {
            for (uint32_t step = 0; step <= 1200; step += 4) {  // 30 frames per second
                drawn += step_particle_system(state, 0, step, config_at)->samples.size();
            }
        });
        // Has to use the state that has just reached step 1200. Ten seconds are 1200 steps, so
        // step 1000 is at 8.33 seconds and lies behind it.
        double back =
            seconds([&] { drawn += step_particle_system(state, 0, 1000, config_at)->samples.size(); });
        std::printf("%zu threads: 10 s of 100,000 particles in %.2f s; back to 8.3 s in %.3f s (%zu drawn)\n",
                    parallel_threads(), played, back, drawn);
    }
}
