/*
 * Fills in default configurations with ready-made looks whose sizes and speeds mostly scale with
 * the canvas. A request first gets a default configuration with the seed and a centred emitter,
 * and then a function chosen by name overwrites what it needs. Looks made from a picture take
 * another path, because they need its colours and can fail. The emitters are written as positional
 * lists, so the order of the fields in Emitter matters here: shape, position, rate, lifetime,
 * direction, elevation, spread, speed and speed variation.
 */
#include "stage-sim/setup/presets.h"

#include <algorithm>

namespace stage {
namespace {

using Config = ParticleSystemConfig;

// One step of 1/120 second more than max_sim_time, so particles born at time 0 are still alive
// there.
constexpr double for_ever = 35791394.125;  // outlives the last step

constexpr Rgba rgb(int r, int g, int b) {
    return {float(r) / 255, float(g) / 255, float(b) / 255, 1};
}

// Particles fade while their size changes from one value to the other.
std::vector<LifetimeKey> fading(Rgba first, double from, Rgba last, double to) {
    // The last opacity is 0.2, so particles disappear while still faintly visible.
    return {{first, 0, from, 1, 0}, {last, 1, to, 0.2, 0}};
}
std::vector<LifetimeKey> fading(Rgba color, double from, double to) {
    return fading(color, from, color, to);
}
std::vector<LifetimeKey> embers() {
    return fading(rgb(255, 158, 54), 5, {1, 0.08, 0.02, 1}, 1);
}

constexpr ParticleLook circle{.kind = ParticleLook::Kind::Circle};
// The length on screen depends on the speed too: rain at 1836 pixels per second with 0.065 seconds
// of trail gives streaks of about 119 pixels.
ParticleLook streak(double trail) {
    return {.kind = ParticleLook::Kind::Streak, .trail = trail};
}
CollisionPlane floor_at(double y) {
    // The normal points up, since y grows downwards. A bounce keeps half of the speed across the
    // floor and all of the speed along it.
    return {{0, y, 0}, {0, -1, 0}, 0.5, 1};
}

// A camera in front of the canvas that shows it unchanged.
CameraSpec world_view(double w, double h) {
    double distance = w * 50 / 36;
    CameraSpec view;
    view.type = CameraType::TwoNode;
    view.target = {w / 2, h / 2, 0};
    view.position = {w / 2, h / 2, -distance};
    // Zoom and distance must stay equal: their ratio is the scale at z = 0, where the canvas lies.
    view.zoom = view.focus_distance = distance;
    return view;
}

void rain(Config& c, double w, double h) {
    // 97 degrees is slightly past straight down, so the rain slants to the left. At 1.7 canvas
    // heights per second a drop usually leaves the canvas well within its 2 seconds.
    c.emitter = {BoxEmitter{{1.1 * w, 0, 0}}, {w / 2, 0, 0}, 650, 2, 97, 0, 0, 1.7 * h, 0.22};
    c.lifetime_curve = fading(rgb(157, 205, 255), 1.6, 1);
    c.look = streak(0.065);
}
void snow(Config& c, double w, double h) {
    c.emitter = {BoxEmitter{{1.1 * w, 0, 0}}, {w / 2, 0, 0}, 240, 4, 90, 0, 18, 0.4 * h, 0.5};
    c.forces = {Turbulence{80, 45}};
    c.lifetime_curve = fading(rgb(235, 250, 255), 5, 3);
    c.look = circle;
}
void foam(Config& c, double w, double h) {
    c.emitter = {BoxEmitter{{1.1 * w, 0, 0}}, {w / 2, 0.85 * h, 0}, 520, 2, -90, 0, 0, 0.4 * h, 0.8};
    // Drag limits the rise: a speed of 0.4 * h divided by a drag of 2 gives at most about 0.2 * h,
    // leaving turbulence and variation aside.
    c.drag = 2;
    c.forces = {Turbulence{80, 75}};
    c.lifetime_curve = fading(rgb(176, 255, 235), 4, 16);
    c.look = circle;
    c.additive = true;
}
void form(Config& c, double w, double h) {
    c.emitter.shape = GridEmitter{{}, 0.8 * w, 0.75 * h, 64, 40};
    c.emitter.rate = 0;
    c.emitter.lifetime = for_ever;
    c.emitter.speed = 0;
    // One particle for each of the 64 by 40 cells. As the rate is zero and the lifetime endless,
    // the grid stays complete and never gets a second layer.
    c.bursts = {{0, 64 * 40}};
    c.shape_motion = WaveMotion{0.09 * h, 0.65 * w, 0.25};
    c.lifetime_curve = fading(rgb(79, 232, 255), 2.6, 2.6);
    c.look = circle;
    c.additive = true;
}
void stars(Config& c, double w, double h) {
    c.emitter = {SphereEmitter{0.04 * h}, {w / 2, h / 2, 0}, 420, 2, 0, -30, 180, 0.55 * h, 0.85};
    c.lifetime_curve = fading(rgb(211, 218, 255), 1, 3);
    c.look = streak(0.08);
    c.additive = true;
}
void systems(Config& c, double w, double h) {
    c.emitter = {PointEmitter{}, {w / 2, h / 2, 0}, 430, 2, -90, 0, 45, h, 0.35};
    // Without spread and variation, sparks rise h / (2 * 1.9), about a quarter of the canvas
    // height, and are back at the start after 2 / 1.9 seconds, shortly before they die.
    c.gravity = {0, 1.9 * h, 0};
    c.lifetime_curve = embers();
    c.look = circle;
}
void world(Config& c, double w, double h) {
    // This must come first, because it replaces the whole emitter and would undo the changes
    // below.
    systems(c, w, h);
    c.emitter.shape = BoxEmitter{{0.12 * w, 0, 0.9 * w}};
    c.emitter.elevation = 12;
    c.planes = {floor_at(0.86 * h)};
    c.additive = true;
    c.view = world_view(w, h);
}
void bubbles(Config& c, double w, double h) {
    c.emitter = {BoxEmitter{{1.1 * w, 0, 0}}, {w / 2, h, 0}, 120, 2, -90, 0, 9, 0.6 * h, 0.4};
    c.forces = {Turbulence{80, 35}};
    c.lifetime_curve = fading(rgb(70, 196, 255), 5, 25);
    c.look = circle;
}
void playground(Config& c, double w, double h) {
    Vec3 center{w / 2, h / 2, 0};
    // The line runs upwards from the centre. Unlike in the other moving presets, the speed is a
    // fixed 100 pixels per second whatever the canvas size.
    c.emitter = {LineEmitter{{0, -0.35 * h, 0}}, center, 450, 2, 0, 0, 180, 100, 0};
    c.forces = {Vortex{center, {0, 0, 1}, 250}, Attractor{center, 310}};
    c.planes = {floor_at(0.95 * h)};
    c.lifetime_curve = fading(rgb(255, 103, 187), 5, 2);
    c.look = circle;
}

struct Preset {
    std::string_view name;
    void (*apply)(Config& config, double width, double height);
};
// "balls" is missing here because it needs a picture and can fail, which this signature doesn't
// allow for.
constexpr Preset presets[] = {
    {"rain", rain},       {"snow", snow},       {"foam", foam},
    {"form", form},       {"stars", stars},     {"world", world},
    {"bubbles", bubbles}, {"systems", systems}, {"playground", playground},
};

// Turns each cell of the picture into a ball as wide as its column.
Result<void, SimError> balls(Config& c, double w, double h, const LinearPicture* picture) {
    if (!picture) return sim_fail("공 액션은 레이어가 필요하다");
    TRY(check_linear_picture(*picture));
    // A grid finer than the picture is refused, so small pictures get one cell per pixel.
    uint32_t columns = std::min(picture->width, 24u), rows = std::min(picture->height, 16u);
    c.emitter.shape = GridEmitter{TRY(build_colour_grid(*picture, columns, rows)), w, h, columns, rows};
    c.emitter.rate = 0;
    c.emitter.lifetime = 60;
    c.emitter.speed = 0;
    c.bursts = {{0, columns * rows}};
    c.forces = {Turbulence{80, 9}};
    c.lifetime_curve = fading({1, 1, 1, 1}, w / columns, w / columns);
    c.look = circle;
    return {};
}

}  // namespace

Result<ParticleSystemConfig, SimError> build_sim_preset(std::string_view name, uint32_t width,
                                                        uint32_t height, uint32_t seed,
                                                        const LinearPicture* picture) {
    if (width == 0 || height == 0) return sim_fail("프리셋 출력 크기 오류");
    Config config = new_sim_config();
    // Presets that set only some fields of the emitter, such as "form" and "balls", rely on this
    // position.
    config.emitter.position = {width / 2.0, height / 2.0, 0};
    config.seed = seed;
    if (name == "balls") {
        TRY(balls(config, width, height, picture));
        return config;
    }
    const Preset* preset = std::ranges::find(presets, name, &Preset::name);
    // Without a match the search returns the end of the table, which must not be dereferenced.
    if (preset == std::end(presets)) return sim_fail("등록되지 않은 입자 설정");
    preset->apply(config, width, height);
    return config;
}

Result<ParticleSystemConfig, SimError> build_star_grid_preset(uint32_t width, uint32_t height,
                                                              const LinearPicture& picture, uint32_t columns,
                                                              uint32_t rows, uint32_t seed) {
    std::vector<Rgba> colors = TRY(build_colour_grid(picture, columns, rows));
    // This also checks the canvas size and sets the seed, the centred position and additive
    // drawing, which stay. What follows replaces the moving stars with resting ones.
    Config config = TRY(build_sim_preset("stars", width, height, seed));
    config.shape_motion = StarPulse{0.5, 0};
    // One star per cell. The grid was built above, which fails beyond a million cells, so the
    // product stays small.
    config.bursts = {{0, columns * rows}};
    config.emitter.rate = 0;
    config.emitter.lifetime = for_ever;
    config.emitter.speed = 0;
    config.emitter.shape = GridEmitter{std::move(colors), double(width), double(height), columns, rows};
    config.lifetime_curve = fading({1, 1, 1, 1}, 4, 4);
    config.look = circle;
    return config;
}

}  // namespace stage
