/*
 * Turns one part into the simulation config it describes. Kinds in the builders table go to their
 * own function, and other sim_ kinds are left to build_particles. A disabled part yields nothing
 * before its time or kind is looked at.
 */
#include "stage-sim/setup/build.h"

#include "stage-sim/step.h"

namespace stage {
namespace {

using Built = Result<SimConfig, SimError>;

struct Builder {
    std::string_view kind;
    Built (*build)(const SimContext& context, const PartNode& part);
};

Built build_water(const SimContext& context, const PartNode& part) {
    return build_wave_config(part, context.width, context.height, context.time);
}
Built build_pieces(const SimContext&, const PartNode& part) {
    return build_shatter_config(part);
}

constexpr Builder builders[] = {
    {"sim_hair", [](const SimContext&, const PartNode& part) -> Built { return build_hair_config(part); }},
    {"sim_waves", build_water},
    {"sim_drizzle", build_water},
    {"sim_caustics", build_water},
    {"sim_rigid", [](const SimContext&, const PartNode& part) -> Built { return build_rigid_world(part); }},
    {"sim_cards", [](const SimContext&, const PartNode& part) -> Built { return build_cards_config(part); }},
    {"sim_polly", build_pieces},
    {"sim_shatter", build_pieces},
};

}  // namespace

Result<std::optional<SimConfig>, SimError> build_sim_config(const SimContext& context, const PartNode& part) {
    if (!part.enabled) return std::nullopt;
    // Only the error matters here: a time outside the fixed steps fails for every enabled part,
    // even if its builder takes no time.
    TRY(sim_step_at(context.time));
    for (const Builder& builder : builders) {
        if (part.kind == builder.kind) return TRY(builder.build(context, part));
    }
    if (!part.kind.starts_with("sim_")) return sim_fail("잘못된 입자 종류");
    // A misspelt preset such as sim_mercurial also gets here and fails in the preset lookup.
    return TRY(build_particles(context, part));
}

}  // namespace stage
