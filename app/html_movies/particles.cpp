/*
 * Runs a preset of stage-sim with a fixed configuration and packs what it yields at each moment
 * into one string of raw numbers. A kind selects the preset and, except for stars, a box emitter
 * just outside the field. One state is carried through the whole loop, so the moments are computed
 * in rising order, and the first error ends the run.
 */
#include "html_movies/particles.h"

#include <algorithm>

#include "stage-sim/setup/presets.h"
#include "stage-sim/step.h"
#include "stage-sim/system.h"

namespace app {

using namespace stage;

namespace {

// 121 moments include both ends: the last has index 120, and 120 / 60 is 2.0 seconds.
constexpr uint32_t field = 512, seed = 73, particles = 64, moments = 121;
constexpr double moments_per_second = 60;

struct Kind {
    std::string_view name, preset;
    double top, speed;  // for the emitter; stars have their own
};
constexpr Kind kinds[] = {
    {"sim_stars", "stars", 0, 0},
    {"sim_rain", "rain", -128, 550},
    {"sim_snow", "snow", -128, 320},
    {"sim_bubbles", "bubbles", 640, 320},
};

Result<ParticleSystemConfig, SimError> configure(const Kind& kind) {
    ParticleSystemConfig config = TRY(build_sim_preset(kind.preset, field, field, seed));
    // One burst and a rate of zero fix the number of particles, and the lifetime keeps them until
    // the last moment. The count check in particle_samples relies on all three settings.
    config.bursts = {{0, particles}};
    config.emitter.rate = 0;
    config.emitter.lifetime = 2.1;  // longer than the two seconds that are shown
    if (kind.speed > 0) {
        config.emitter.shape = BoxEmitter{{field, field, 0}};
        config.emitter.position.y = kind.top;
        config.emitter.speed = kind.speed;
    }
    return config;
}

void append(std::string& bytes, const ParticleFrame& frame) {
    for (const ParticleSample& sample : frame.samples) {
        const float values[] = {float(sample.position.x), float(sample.position.y), float(sample.size),
                                sample.color.a};
        // No header or count is written, so position alone identifies a number: particle p of
        // moment m starts at byte (m * 64 + p) * 16.
        bytes.append(reinterpret_cast<const char*>(values), sizeof values);
    }
}

Result<ParticleFrame, SimError> run_to(ParticleSystemState& state, uint32_t moment,
                                       const ConfigAt& config_at) {
    return step_particle_system(state, 0, TRY(sim_step_at(moment / moments_per_second)), config_at);
}

}  // namespace

Result<std::string, std::string> particle_samples(std::string_view name) {
    const auto* kind = std::ranges::find(kinds, name, &Kind::name);
    if (kind == std::end(kinds)) return fail(std::string("지원하지 않는 입자 효과입니다."));
    const auto config = configure(*kind);
    if (!config) return fail(fmt_sim_error(config.error()));
    const auto shared = std::make_shared<const ParticleSystemConfig>(*config);
    const ConfigAt config_at = checked_config_at([&](double) { return shared; });
    ParticleSystemState state;
    std::string bytes;
    bytes.reserve(size_t(moments) * particles * 16);
    for (uint32_t moment = 0; moment < moments; ++moment) {
        const auto frame = run_to(state, moment, config_at);
        if (!frame) return fail(fmt_sim_error(frame.error()));
        if (frame->samples.size() != particles) return fail(std::string("입자 표본 수가 일치하지 않습니다."));
        append(bytes, *frame);
    }
    return bytes;
}

}  // namespace app
