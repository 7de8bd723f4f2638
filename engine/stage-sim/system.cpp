#include "stage-sim/system.h"

#include <cmath>

#include "stage-sim/step.h"

namespace stage {
namespace {

constexpr uint32_t snapshot_interval = 60;
constexpr uint64_t snapshot_budget = 64 << 20;

uint64_t snapshot_cost(const ParticleSnapshot& snapshot) {
    return 40 + 88 * uint64_t(snapshot.particles.size());
}

// The farther back a snapshot is, the farther apart they are kept: going back a little costs a few steps,
// going back far costs a fraction of the way.
void forget_one_snapshot(ParticleSystemState& state, uint32_t now) {
    auto worst = state.snapshots.begin();
    double least = INFINITY, before = 0;
    // After going back in time there are later ones too.
    const double last = std::max(now, state.snapshots.rbegin()->first);
    for (auto at = state.snapshots.begin(); at != state.snapshots.end(); ++at) {
        auto after = std::next(at);
        double gap = (after == state.snapshots.end() ? last : after->first) - before;
        double loss = gap / (std::abs(double(now) - at->first) + snapshot_interval);
        if (loss < least) {
            least = loss;
            worst = at;
        }
        before = at->first;
    }
    state.snapshot_bytes -= snapshot_cost(worst->second);
    state.snapshots.erase(worst);
}

void keep_snapshot(ParticleSystemState& state, uint32_t step, const ParticleSnapshot& now) {
    uint64_t cost = snapshot_cost(now);
    if (cost > snapshot_budget || state.snapshots.contains(step)) return;
    state.snapshots.emplace(step, now);
    state.snapshot_bytes += cost;
    while (state.snapshot_bytes > snapshot_budget) forget_one_snapshot(state, step);
}

// How many particles the bursts after `from` and up to `to` emit.
uint64_t burst_count(const ParticleSystemConfig& config, double from, double to) {
    uint64_t count = 0;
    for (const Burst& burst : config.bursts) {
        if (burst.time > from && burst.time <= to) count += burst.count;
    }
    return count;
}

// The particles of a run, and the steps that they haven't taken yet.
class Run {
  public:
    Run(ParticleSnapshot now, uint32_t step) : now_(std::move(now)), done_(step) {}

    Result<void, SimError> begin(const ParticleSystemConfig& config) {
        return spawn_particles(now_.particles, now_.emitted, config, 0, burst_count(config, -1, 0));
    }

    // Adds a step with this configuration, which the particles take later.
    void add_step(SharedSimConfig config) { pending_.push_back(std::move(config)); }

    Result<void, SimError> emit(const ParticleSystemConfig& config) {
        uint32_t step = done_ + uint32_t(pending_.size());
        double due = config.emitter.rate + now_.carry, whole = std::trunc(due / sim_steps_per_second);
        now_.carry = due - whole * sim_steps_per_second;
        uint64_t count = uint64_t(whole) + burst_count(config, step_time(step - 1), step_time(step));
        // The list may still contain particles that died in the pending steps.
        if (now_.particles.size() + count > max_particles) TRY(catch_up());
        return spawn_particles(now_.particles, now_.emitted, config, step, count);
    }

    Result<void, SimError> catch_up() {
        TRY(integrate_particles(now_.particles, done_, pending_));
        done_ += uint32_t(pending_.size());
        pending_.clear();
        return {};
    }

    const ParticleSnapshot& now() const { return now_; }
    ParticleSnapshot take() && { return std::move(now_); }

  private:
    ParticleSnapshot now_;
    uint32_t done_;
    std::vector<SharedSimConfig> pending_;
};

// Where to start for a step: from the live particles, from a snapshot, or from the beginning if there is
// neither. The state has no live particles until the run succeeds.
struct Start {
    std::optional<ParticleSnapshot> from;
    uint32_t step = 0;
};
Start find_start(ParticleSystemState& state, uint64_t cache_key, uint32_t target) {
    if (cache_key != state.cache_key) {
        state = {};
        state.cache_key = cache_key;
    }
    auto next = state.snapshots.upper_bound(target);
    auto snapshot = next == state.snapshots.begin() ? state.snapshots.end() : std::prev(next);

    Start start{std::exchange(state.live, std::nullopt), state.live_step};
    if (start.from && start.step > target) start.from.reset();
    if (snapshot != state.snapshots.end() && (!start.from || snapshot->first > start.step)) {
        start = {snapshot->second, snapshot->first};
    }
    return start.from ? std::move(start) : Start{};
}

}  // namespace

ConfigAt checked_config_at(std::function<Result<SharedSimConfig, std::string>(double time)> config_at) {
    return [config_at = std::move(config_at)](double time) -> Result<SharedSimConfig, SimError> {
        Result<SharedSimConfig, std::string> config = config_at(time);
        if (!config) return fail(SimError(SimError::Sample{config.error()}));
        TRY(check_sim_config(**config));
        return *std::move(config);
    };
}

Result<ParticleFrame, SimError> step_particle_system(ParticleSystemState& state, uint64_t cache_key,
                                                     uint32_t target, const ConfigAt& config_at) {
    Start start = find_start(state, cache_key, target);
    uint32_t step = start.step;
    SharedSimConfig config = TRY(config_at(step_time(step)));
    const bool from_the_beginning = !start.from;
    Run run(std::move(start.from).value_or(ParticleSnapshot()), step);
    if (from_the_beginning) TRY(run.begin(*config));

    while (step < target) {
        run.add_step(config);
        ++step;
        Result<SharedSimConfig, SimError> next = config_at(step_time(step));
        if (!next) {
            TRY(run.catch_up());  // errors of earlier steps are reported first
            return fail(next.error());
        }
        config = *std::move(next);
        TRY(run.emit(*config));
        if (step % snapshot_interval == 0 || step == target) TRY(run.catch_up());
        if (step % snapshot_interval == 0) keep_snapshot(state, step, run.now());
    }
    state.live = std::move(run).take();
    state.live_step = target;
    return sample_particles(state.live->particles, *config, target, false);
}

}  // namespace stage
