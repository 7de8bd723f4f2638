/*
 * Builds the settings of a water surface for one moment, including the impacts that act in that
 * step. build_wave_config adds a raindrop for sim_drizzle, then the impacts of the enabled
 * children, and then reads how the surface behaves and is shown. Nothing is carried over from
 * earlier steps: the impacts follow from the part, the canvas size and the time alone, so steps
 * can be built in any order.
 */
#include "stage-sim/motion/water.h"

#include <algorithm>

#include "stage-core/part/read_props.h"
#include "stage-sim/motion/random.h"
#include "stage-sim/step.h"
#include "stage-sim/vec.h"

namespace stage {
namespace {

Result<void, SimError> add_raindrop(WaveConfig& config, const PartNode& part, uint32_t width, uint32_t height,
                                    double time) {
    uint32_t seed = TRY(part_prop_count(part, "seed"));
    double rate = TRY(part_prop_number(part, "rate"));
    std::optional<WaveImpact> drop = TRY(raindrop_at_step(width, height, seed, time, rate));
    double radius = TRY(part_prop_number(part, "radius"));
    double amplitude = TRY(part_prop_number(part, "amplitude"));
    // The drop's own radius lies between 2 and 4, so half of it scales the property by 1 to 2: a
    // radius of 10 becomes 10 to 20. The properties are read even if no drop falls, so a bad one
    // fails in dry steps too.
    if (drop) config.impacts.push_back({drop->x, drop->y, radius * 0.5 * drop->radius, amplitude});
    return {};
}

// A single impact acts only in the step that contains its time; a repeated one oscillates from then on.
Result<void, SimError> add_impact(WaveConfig& config, const PartNode& part, uint32_t step) {
    double begin = TRY(part_prop_number(part, "time"));
    double frequency = TRY(part_prop_number(part, "frequency"));
    double now = step_time(step);
    // A time between steps 3 and 4 acts in step 4, the first that isn't before it. Step 0 has no
    // predecessor, so it takes all earlier times, and the test keeps step - 1 from wrapping
    // around.
    bool active = begin <= now && (step == 0 || begin > step_time(step - 1) || frequency > 0);
    if (!active) return {};

    double strength = TRY(part_prop_number(part, "amplitude"));
    // Without a frequency the amplitude acts in full, as a sine with phase 0 would cancel it. With
    // frequency 2 and phase 0, the full amplitude is reached 0.125 seconds after the beginning.
    if (frequency != 0) {
        double phase = radians(TRY(part_prop_number(part, "phase")));
        strength *= std::sin(full_turn * frequency * (now - begin) + phase);
    }
    double x = TRY(part_prop_number(part, "x")), y = TRY(part_prop_number(part, "y"));
    config.impacts.push_back({x, y, TRY(part_prop_number(part, "radius")), strength});
    return {};
}

Result<std::optional<WaveConfig::HeightView>, SimError> read_view(const PartNode& part) {
    // Any other text selects the height view, and only then are its three numbers read.
    if (TRY(part_prop_text(part, "view")) == "relief") return std::nullopt;
    double brightness = TRY(part_prop_number(part, "brightness"));
    double contrast = TRY(part_prop_number(part, "contrast"));
    return WaveConfig::HeightView{brightness, contrast, TRY(part_prop_number(part, "gamma"))};
}

}  // namespace

Result<WaveConfig, SimError> build_wave_config(const PartNode& part, uint32_t width, uint32_t height,
                                               double time) {
    const bool caustics = part.kind == "sim_caustics";
    const uint32_t step = TRY(sim_step_at(time));
    WaveConfig config;
    if (part.kind == "sim_drizzle") TRY(add_raindrop(config, part, width, height, time));
    for (const PartNode& child : part.children) {
        if (!child.enabled) continue;
        if (child.kind != "sim_drop") return sim_fail("수면에는 충격만 넣을 수 있다");
        TRY(add_impact(config, child, step));
    }
    config.ground = TRY(part_prop_text(part, "ground"));
    if (caustics) {
        WaveConfig::Caustics& light = config.caustics.emplace();
        light.surface = TRY(part_prop_text(part, "surface"));
        // Looks at the children instead of config.impacts, which may be empty in this step. That
        // way the conflict is reported at any time, not just when something falls.
        bool own_waves = std::ranges::any_of(part.children, &PartNode::enabled) || !config.ground.empty();
        if (!light.surface.empty() && own_waves) {
            return sim_fail("외부 수면과 자체 파동을 동시에 지정할 수 없다");
        }
        if (!light.surface.empty()) light.height = TRY(part_prop_number(part, "height"));
    }
    config.reflect = TRY(part_prop_bool(part, "reflect"));
    if (!caustics) config.height_view = TRY(read_view(part));
    config.speed = TRY(part_prop_number(part, "speed"));
    config.drag = TRY(part_prop_number(part, "drag"));
    if (caustics) {
        // The optional was filled above under the same condition.
        config.caustics->light = TRY(part_prop_text(part, "layer"));
        config.caustics->depth = TRY(part_prop_number(part, "depth"));
    }
    return config;
}

Result<std::optional<WaveImpact>, SimError> raindrop_at_step(uint32_t width, uint32_t height, uint32_t seed,
                                                             double time, double rate) {
    uint32_t step = TRY(sim_step_at(time));
    // Written as a negation so that NaN is refused too. The upper limit follows from having one
    // drop at most in a step.
    if (!(rate >= 0 && rate <= sim_steps_per_second)) return sim_fail("빗방울은 초당 0~120개");
    // The system key leaves its lower 32 bits at zero, so the step fits in and each pair of seed
    // and step has its own key.
    uint64_t key = system_key(seed) | step;
    // With 120 steps per second, a rate of 30 gives a chance of 0.25 in each step. Rate 0 lets
    // nothing fall, since the random number can't be below 0.
    if (!(sim_random(key, SimStream::First) < rate / sim_steps_per_second)) return std::nullopt;
    return WaveImpact{sim_random(key, SimStream::Second) * width, sim_random(key, SimStream::Third) * height,
                      2 + 2 * sim_random(key, SimStream::RaindropRadius), 2};
}

}  // namespace stage
