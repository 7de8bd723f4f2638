/*
 * Builds a particle system in stages, each overriding or adding to the one before. A preset kind
 * starts from its named preset, which the part's own properties then shift and scale;
 * sim_particles starts from the plain config. Display properties come next, then the enabled
 * children, dispatched by kind through a table of functions that write into one shared Children.
 * The finished config is checked as a whole before it goes behind a shared pointer, so the earlier
 * stages may leave values out of range.
 */
#include <algorithm>

#include "base/message.h"
#include "stage-core/part/read_props.h"
#include "stage-sim/setup/build.h"
#include "stage-sim/setup/presets.h"

namespace stage {
namespace {

using Config = ParticleSystemConfig;
using Done = Result<void, SimError>;

Result<LinearPicture, SimError> read_picture(const SimContext& context, const PartNode& part) {
    return context.picture(TRY(part_prop_text(part, "layer")));
}

// A preset and what this kind adds to the common properties.
struct Preset {
    Config config;
    // Kept after the preset is made, because adjust_emitter samples it again for the part's own
    // columns and rows.
    std::optional<LinearPicture> balls;  // the source of their colours
};
Result<Preset, SimError> build_preset(const SimContext& context, const PartNode& part, uint32_t seed) {
    const auto [width, height] = std::pair(context.width, context.height);
    std::string_view name = std::string_view(part.kind).substr(4);  // after "sim_"
    // Mercury borrows the bubbles preset; the forces that come with it are cleared below, and the
    // metal's look is read in build_particles.
    if (name == "mercury") name = "bubbles";
    Preset preset;
    if (name == "balls") preset.balls = TRY(read_picture(context, part));
    preset.config = TRY(build_sim_preset(name, width, height, seed, preset.balls ? &*preset.balls : nullptr));

    // A star grid replaces the whole config built above. The speed is halved for the pulse, so 2
    // becomes 1; for sim_form below it is quartered, so 2 becomes 0.5.
    if (name == "stars" && TRY(part_prop_bool(part, "grid"))) {
        LinearPicture picture = TRY(read_picture(context, part));
        uint32_t columns = TRY(part_prop_count(part, "columns")), rows = TRY(part_prop_count(part, "rows"));
        preset.config = TRY(build_star_grid_preset(width, height, picture, columns, rows, seed));
        double speed = TRY(part_prop_number(part, "speed"));
        preset.config.shape_motion = StarPulse{speed * 0.5, TRY(part_prop_number(part, "phase"))};
    }
    if (name == "form") {
        double amplitude = TRY(part_prop_number(part, "amplitude"));
        double wavelength = TRY(part_prop_number(part, "wavelength"));
        preset.config.shape_motion =
            WaveMotion{amplitude, wavelength, TRY(part_prop_number(part, "speed")) * 0.25};
    }
    // Tests the kind, since name was changed to bubbles above and sim_bubbles must keep its
    // forces. Force children are added later and so survive.
    if (part.kind == "sim_mercury") preset.config.forces.clear();
    return preset;
}

// Fits the preset's emitter to the part. Offset and angle add to the preset's values and lifetime
// multiplies, while wind, depth, columns and rows replace. Must run before scale_preset, which
// multiplies the burst counts set here.
Done adjust_emitter(Preset& preset, const PartNode& part) {
    Emitter& emitter = preset.config.emitter;
    emitter.position.x += TRY(part_prop_number(part, "offset.x"));
    emitter.position.y += TRY(part_prop_number(part, "offset.y"));
    emitter.direction += TRY(part_prop_number(part, "angle"));
    emitter.lifetime *= TRY(part_prop_number(part, "lifetime"));

    constexpr std::string_view weather[] = {"sim_rain", "sim_snow", "sim_bubbles", "sim_foam"};
    if (std::ranges::find(weather, part.kind) != std::end(weather)) {
        preset.config.wind.x = TRY(part_prop_number(part, "wind"));
        if (auto* box = std::get_if<BoxEmitter>(&emitter.shape)) {
            box->extent.z = TRY(part_prop_number(part, "depth"));
        }
    }
    if (auto* grid = std::get_if<GridEmitter>(&emitter.shape)) {
        grid->columns = TRY(part_prop_count(part, "columns"));
        grid->rows = TRY(part_prop_count(part, "rows"));
        if (preset.balls) grid->colors = TRY(build_colour_grid(*preset.balls, grid->columns, grid->rows));
        // Each burst emits one particle per cell: 4 columns by 2 rows give 8. The product is taken
        // in 64 bits and capped, since 65536 by 65536 would wrap to 0 in 32.
        uint64_t cells = uint64_t(grid->columns) * grid->rows;
        for (Burst& burst : preset.config.bursts)
            burst.count = uint32_t(std::min<uint64_t>(cells, UINT32_MAX));
    }
    return {};
}

// Multiplies the preset's values, so a factor of 1 leaves them as they are, and an amount of 2
// turns a rate of 650 into 1300. Children are added afterwards and are not scaled.
Done scale_preset(Config& config, const PartNode& part) {
    double amount = TRY(part_prop_number(part, "amount"));
    config.emitter.rate *= amount;
    for (Burst& burst : config.bursts) burst.count = rounded_count(burst.count * amount);
    config.emitter.speed *= TRY(part_prop_number(part, "speed"));

    Rgba color = TRY(part_prop_color(part, "color"));
    double size = TRY(part_prop_number(part, "size")), opacity = TRY(part_prop_number(part, "opacity"));
    // A product may leave the range that valid_curve accepts: opacity 2 on a key of 0.8 gives 1.6,
    // and the build fails unless sim_stop children replace the curve.
    for (LifetimeKey& key : config.lifetime_curve) {
        key.size *= size;
        key.opacity *= opacity;
        key.color = {key.color.r * color.r, key.color.g * color.g, key.color.b * color.b,
                     key.color.a * color.a};
    }
    return {};
}

Done read_display(Config& config, const PartNode& part) {
    TRY(read_part_props(part, {{"size_variation", &config.size_variation},
                               {"spin", &config.spin},
                               {"scatter", &config.scatter},
                               {"twist", &config.twist},
                               {"wobble", &config.wobble},
                               {"frequency", &config.wobble_frequency}}));

    std::string_view blend = TRY(part_prop_text(part, "blend"));
    if (blend != "normal" && blend != "add" && blend != "preset") return sim_fail("혼합 방식 오류");
    if (blend != "preset") config.additive = blend == "add";
    return {};
}

// Keeps the vertices in child order. Disabled ones are skipped before their kind is tested. Too
// few points are noticed not here but in valid_shape, which needs two.
Result<EmitterShape, SimError> read_path(const PartNode& part) {
    PathEmitter path;
    for (const PartNode& vertex : part.children) {
        if (!vertex.enabled) continue;
        if (vertex.kind != "sim_vertex") return sim_fail("경로에는 꼭짓점만 넣을 수 있다");
        path.points.push_back(TRY(read_prop_vector(vertex, "position")));
    }
    return path;
}

Result<EmitterShape, SimError> read_grid(const SimContext& context, const PartNode& part) {
    GridEmitter grid{};
    // Read first, because the colours below are sampled for this many cells.
    TRY(read_part_props(part, {{"columns", &grid.columns}, {"rows", &grid.rows}}));
    if (std::string_view layer = TRY(part_prop_text(part, "layer")); !layer.empty()) {
        grid.colors = TRY(build_colour_grid(TRY(context.picture(layer)), grid.columns, grid.rows));
    }
    TRY(read_part_props(part, {{"extent.x", &grid.width}, {"extent.y", &grid.height}}));
    return grid;
}

Result<EmitterShape, SimError> read_emitter_shape(const SimContext& context, const PartNode& part) {
    if (part.kind == "sim_point") return PointEmitter{};
    if (part.kind == "sim_line") return LineEmitter{TRY(read_prop_vector(part, "end"))};
    if (part.kind == "sim_box") return BoxEmitter{TRY(read_prop_vector(part, "extent"))};
    if (part.kind == "sim_sphere") return SphereEmitter{TRY(part_prop_number(part, "radius"))};
    if (part.kind == "sim_path") return read_path(part);
    if (part.kind == "sim_grid") return read_grid(context, part);
    return sim_fail("알 수 없는 방출기");
}

Result<Emitter, SimError> build_emitter(const SimContext& context, const PartNode& part) {
    Emitter emitter;
    emitter.shape = TRY(read_emitter_shape(context, part));
    TRY(read_part_props(part, {{"position", &emitter.position},
                               {"rate", &emitter.rate},
                               {"lifetime", &emitter.lifetime},
                               {"direction", &emitter.direction},
                               {"elevation", &emitter.elevation},
                               {"spread", &emitter.spread},
                               {"speed", &emitter.speed},
                               {"variation", &emitter.speed_variation}}));
    return emitter;
}

// What a system's children add to it. Empty lists leave those of the preset in place.
struct Children {
    const SimContext& context;
    ParticlesConfig& built;
    Config& config;
    // Gathered apart from config, so that these lists replace the preset's as a whole, and so that
    // add_emitter can clear the preset's bursts without losing these.
    std::vector<Burst> bursts;
    std::vector<LifetimeKey> stops;
    bool has_emitter = false, has_look = false, has_flow = false;
};

// Replaces the whole emitter, including the offsets and scaling already applied to it. The
// preset's bursts go too, but sim_burst children survive whether they come before or after the
// emitter.
Done add_emitter(Children& to, const PartNode& part) {
    // exchange returns the old flag and sets the new one, so the first call passes and the second
    // fails.
    if (std::exchange(to.has_emitter, true)) return sim_fail("방출기가 둘 이상이다");
    to.config.emitter = TRY(build_emitter(to.context, part));
    to.config.bursts.clear();
    return {};
}
Done add_burst(Children& to, const PartNode& part) {
    double time = TRY(part_prop_number(part, "time"));
    to.bursts.push_back({time, TRY(part_prop_count(part, "count"))});
    return {};
}
// Keys stay in child order and are not sorted; valid_curve fails unless their offsets rise
// strictly.
Done add_stop(Children& to, const PartNode& part) {
    LifetimeKey key;
    TRY(read_part_props(part, {{"offset", &key.offset},
                               {"size", &key.size},
                               {"rotation", &key.rotation},
                               {"opacity", &key.opacity},
                               {"color", &key.color}}));
    to.stops.push_back(key);
    return {};
}
// Adds to what the preset or earlier children gave, so several gravity parts sum up. Wind and drag
// do the same: a rain part with wind 5 and a sim_wind of 1 end at 6.
Done add_gravity(Children& to, const PartNode& part) {
    to.config.gravity = to.config.gravity + TRY(read_prop_vector(part, "gravity"));
    return {};
}
Done add_wind(Children& to, const PartNode& part) {
    to.config.wind = to.config.wind + TRY(read_prop_vector(part, "wind"));
    return {};
}
Done add_drag(Children& to, const PartNode& part) {
    to.config.drag += TRY(part_prop_number(part, "drag"));
    return {};
}
Done add_turbulence(Children& to, const PartNode& part) {
    double wavelength = TRY(part_prop_number(part, "wavelength"));
    to.config.forces.push_back(Turbulence{wavelength, TRY(part_prop_number(part, "strength"))});
    return {};
}
Done add_attractor(Children& to, const PartNode& part) {
    Vec3 center = TRY(read_prop_vector(part, "center"));
    to.config.forces.push_back(Attractor{center, TRY(part_prop_number(part, "strength"))});
    return {};
}
Done add_vortex(Children& to, const PartNode& part) {
    Vec3 center = TRY(read_prop_vector(part, "center")), axis = TRY(read_prop_vector(part, "axis"));
    to.config.forces.push_back(Vortex{center, axis, TRY(part_prop_number(part, "strength"))});
    return {};
}
// A floor is a plane through (0, floor, 0) whose normal points to negative y, so floor 8 gives the
// point (0, 8, 0). A sim_plane gives both its point and its normal.
Done add_plane(Children& to, const PartNode& part) {
    bool floor = part.kind == "sim_floor";
    Vec3 point =
        floor ? Vec3{0, TRY(part_prop_number(part, "floor")), 0} : TRY(read_prop_vector(part, "position"));
    Vec3 normal = floor ? Vec3{0, -1, 0} : TRY(read_prop_vector(part, "normal"));
    double bounce = TRY(part_prop_number(part, "bounce"));
    to.config.planes.push_back({point, normal, bounce, TRY(part_prop_number(part, "slide"))});
    return {};
}
// The picture must have exactly the canvas's size. The flag is tested before the layer is read, so
// a second map is reported as such even if its picture cannot be had.
Done add_flow(Children& to, const PartNode& part) {
    if (std::exchange(to.has_flow, true)) return sim_fail("흐름 지도는 하나만 쓸 수 있다");
    LinearPicture picture = TRY(read_picture(to.context, part));
    TRY(check_linear_picture(picture));
    if (picture.width != to.context.width || picture.height != to.context.height) {
        return sim_fail("흐름 지도 크기 불일치");
    }
    to.config.flow_map = build_flow_map(picture, TRY(part_prop_number(part, "strength")));
    return {};
}
Done add_look(Children& to, const PartNode& part) {
    using enum ParticleLook::Kind;
    // The order must match ParticleLook::Kind, since the index is cast to it: sim_streak, at index
    // 2, must be Streak. add_look is registered for just these kinds, so the search succeeds.
    constexpr std::string_view kinds[] = {"sim_dot", "sim_circle", "sim_streak", "sim_fragment", "sim_layer"};
    if (std::exchange(to.has_look, true)) return sim_fail("입자 모양은 하나만 고른다");
    ParticleLook look{.kind = ParticleLook::Kind(std::ranges::find(kinds, part.kind) - kinds)};
    if (look.kind == Streak) look.trail = TRY(part_prop_number(part, "trail"));
    if (look.kind == Fragment || look.kind == Layer) to.built.look_layer = TRY(part_prop_text(part, "layer"));
    if (look.kind == Fragment) {
        TRY(read_part_props(part, {{"columns", &look.columns}, {"rows", &look.rows}}));
    }
    to.config.look = look;
    return {};
}

struct ChildKind {
    std::string_view name;
    Done (*add)(Children& to, const PartNode& part);
};
// Also tells build_particles which kinds may not stand alone.
constexpr ChildKind child_kinds[] = {
    {"sim_point", add_emitter},       {"sim_line", add_emitter},  {"sim_box", add_emitter},
    {"sim_sphere", add_emitter},      {"sim_path", add_emitter},  {"sim_grid", add_emitter},
    {"sim_burst", add_burst},         {"sim_stop", add_stop},     {"sim_gravity", add_gravity},
    {"sim_wind", add_wind},           {"sim_drag", add_drag},     {"sim_turbulence", add_turbulence},
    {"sim_attractor", add_attractor}, {"sim_vortex", add_vortex}, {"sim_plane", add_plane},
    {"sim_floor", add_plane},         {"sim_flow", add_flow},     {"sim_dot", add_look},
    {"sim_circle", add_look},         {"sim_streak", add_look},   {"sim_fragment", add_look},
    {"sim_layer", add_look},
};

// Applies the children in order. A disabled child is skipped before its kind is tested, so even
// one that does not belong here is accepted.
Done add_children(Children& to, const PartNode& part) {
    for (const PartNode& child : part.children) {
        if (!child.enabled) continue;
        const ChildKind* kind = std::ranges::find(child_kinds, child.kind, &ChildKind::name);
        if (kind == std::end(child_kinds)) return sim_fail("입자 시스템에 넣을 수 없는 자식이다");
        TRY(kind->add(to, child));
    }
    if (!to.bursts.empty()) to.config.bursts = std::move(to.bursts);
    if (!to.stops.empty()) to.config.lifetime_curve = std::move(to.stops);
    return {};
}

// check_sim_config does not see these values; draw_mercury tests them, and a gloss of 0 fails
// there.
Result<MercuryLook, SimError> read_mercury(const PartNode& part) {
    MercuryLook look;
    TRY(read_part_props(part, {{"threshold", &look.threshold},
                               {"light", &look.light},
                               {"gloss", &look.gloss},
                               {"gain", &look.gain},
                               {"color", &look.color}}));
    return look;
}

}  // namespace

Result<ParticlesConfig, SimError> build_particles(const SimContext& context, const PartNode& part) {
    // Comes first, because these kinds would otherwise be looked up as presets.
    if (std::ranges::find(child_kinds, part.kind, &ChildKind::name) != std::end(child_kinds)) {
        return fail(SimError(SimError::Other{
            fill("{}: {} 부품은 입자 시스템 안에만 넣는다. parent에 sim_particles 부품의 ID를 적으세요",
                 part.id, part.kind)}));
    }
    const bool mercury = part.kind == "sim_mercury";
    uint32_t seed = TRY(part_prop_count(part, "seed"));
    Config config = new_sim_config();
    config.seed = seed;
    if (part.kind != "sim_particles") {
        Preset preset = TRY(build_preset(context, part, seed));
        TRY(adjust_emitter(preset, part));
        TRY(scale_preset(preset.config, part));
        config = std::move(preset.config);
    }
    TRY(read_display(config, part));
    // Mercury is drawn flat, so it takes no camera even if the context has one.
    config.view = mercury ? std::nullopt : context.view;

    ParticlesConfig built;
    // Holds references to built and config, so it must not be used once config is moved out below.
    Children children{context, built, config, {}, {}};
    TRY(add_children(children, part));
    // Must follow the children, whose values it tests along with the preset's, and precede the
    // move out of config.
    TRY(check_sim_config(config));
    if (mercury) built.mercury = TRY(read_mercury(part));
    built.system = std::make_shared<const Config>(std::move(config));
    return built;
}

}  // namespace stage
