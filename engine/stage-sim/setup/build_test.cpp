/*
 * Builds parts through build_sim_config and compares the resulting configs, or the error texts,
 * with expected values. Helpers make a part with default properties, a small context and a config
 * of the wanted type, so a test spells out only what matters to it. The water test also calls
 * raindrop_at_step directly, and the last test draws mercury pixels from a hand-made frame without
 * building a part.
 */
#include "stage-sim/setup/build.h"

#include <gmock/gmock.h>

#include "stage-kinds/simulations.h"
#include "stage-sim/step.h"

namespace stage {
namespace {

// Makes a part of the given kind, with defaults for everything else.
PartNode part(std::string_view kind, PropMap props = {}, std::vector<PartNode> children = {},
              std::string id = "p") {
    for (const PartKindDef& def : build_sim_part_kinds()) {
        if (def.name == kind) return *build_part_node(def, id, true, std::move(props), std::move(children));
    }
    PartNode unknown;
    unknown.kind = kind;
    // An unknown kind has no defaults, and build_particles reads the seed before it looks up the
    // preset, so without one the lookup's error would not be reached. Properties and children
    // passed in are dropped.
    unknown.props = {{"seed", 1.0}};
    return unknown;
}
PartNode disabled(PartNode node) {
    node.enabled = false;
    return node;
}

// The canvas and the pictures are both 20 by 10, so a flow map fits. An empty layer name fails, as
// for a picture that cannot be read.
SimContext context(double time = 0) {
    return {{},
            [](std::string_view layer) -> Result<LinearPicture, SimError> {
                if (layer.empty()) return sim_fail("아직 지원하지 않음. 원본의 CPU 색을 읽는 입자 효과");
                return LinearPicture{std::vector<Rgba>(20 * 10, Rgba{1, 0.5, 0, 1}), 20, 10};
            },
            20,
            10,
            time};
}

std::string error_of(const PartNode& node, double time = 0) {
    auto built = build_sim_config(context(time), node);
    return built ? "" : fmt_sim_error(built.error());
}

template <class Kind>
Kind build(const PartNode& node, double time = 0) {
    auto built = build_sim_config(context(time), node);
    EXPECT_TRUE(built) << fmt_sim_error(built.error());
    // The inner value is unset for a disabled part, so this helper suits only enabled parts that
    // build exactly this Kind; otherwise it throws.
    return std::get<Kind>(built.value().value());
}
ParticleSystemConfig particles(const PartNode& node) {
    return *build<ParticlesConfig>(node).system;
}

TEST(BuildSim, Particles) {
    EXPECT_EQ(error_of(part("sim_point")),
              "p: sim_point 부품은 입자 시스템 안에만 넣는다. parent에 sim_particles 부품의 ID를 적으세요");
    // read_display writes the part's display properties into the config, so the frequency is set
    // to 0 here to match the untouched one.
    EXPECT_EQ(particles(part("sim_particles", {{"frequency", 0.0}})), new_sim_config());
    EXPECT_EQ(build_sim_config(context(), disabled(part("sim_particles")))->has_value(), false);

    // Part properties, then children, act on the rain preset. The disabled sim_point would
    // otherwise have replaced the box emitter tested below.
    ParticleSystemConfig full = particles(part(
        "sim_rain",
        {{"blend", "add"}, {"wind", 5.0}, {"amount", 2.0}, {"angle", 3.0}, {"lifetime", 0.5}, {"depth", 7.0}},
        {part("sim_gravity", {{"gravity.y", 9.0}}), part("sim_wind", {{"wind.x", 1.0}}),
         part("sim_drag", {{"drag", 2.0}}), part("sim_stop", {{"size", 4.0}}),
         part("sim_stop", {{"offset", 1.0}}), part("sim_floor", {{"floor", 8.0}}), part("sim_turbulence"),
         part("sim_streak", {{"trail", 0.5}}), part("sim_burst", {{"time", 1.0}, {"count", 9.6}}),
         disabled(part("sim_point"))}));
    // The preset's 650, doubled by amount.
    EXPECT_EQ(full.emitter.rate, 1300);
    EXPECT_EQ(full.emitter.lifetime, 1);
    // The preset's 97 plus the angle of 3.
    EXPECT_EQ(full.emitter.direction, 100);
    EXPECT_EQ(std::get<BoxEmitter>(full.emitter.shape).extent, (Vec3{22, 0, 7}));
    EXPECT_EQ(full.gravity, (Vec3{0, 9, 0}));
    // The part's wind of 5 replaces the preset's, and sim_wind adds 1.
    EXPECT_EQ(full.wind, (Vec3{6, 0, 0}));
    EXPECT_EQ(full.drag, 2);
    EXPECT_EQ(full.lifetime_curve.size(), 2u);
    EXPECT_EQ(full.lifetime_curve[0].size, 4);
    EXPECT_EQ(full.planes.at(0).point, (Vec3{0, 8, 0}));
    EXPECT_EQ(full.forces.size(), 1u);
    EXPECT_EQ(full.look, (ParticleLook{ParticleLook::Kind::Streak, 0, 0, 0.5}));
    EXPECT_EQ(full.bursts, (std::vector<Burst>{{1, 10}}));
    EXPECT_TRUE(full.additive);

    // A child emitter replaces everything that the preset emits.
    ParticleSystemConfig boxed = particles(part("sim_form", {{"amount", 9.0}}, {part("sim_box")}));
    // The amount of 9 is lost with the preset's emitter; 120 is the rate of a default sim_box.
    EXPECT_EQ(boxed.emitter.rate, 120);
    EXPECT_TRUE(boxed.bursts.empty());
    EXPECT_EQ(particles(part("sim_form")).bursts, (std::vector<Burst>{{0, 256}}));

    ParticlesConfig mercury = build<ParticlesConfig>(part("sim_mercury"));
    EXPECT_TRUE(mercury.system->forces.empty());
    EXPECT_EQ(mercury.mercury.value().threshold, 0.42);
    ParticleSystemConfig balls =
        particles(part("sim_balls", {{"layer", "a"}, {"columns", 4.0}, {"rows", 2.0}}));
    // Four columns by two rows, with one colour and one particle per cell.
    EXPECT_EQ(std::get<GridEmitter>(balls.emitter.shape).colors.size(), 8u);
    EXPECT_EQ(balls.bursts.at(0).count, 8u);
    ParticleSystemConfig flow = particles(part("sim_particles", {}, {part("sim_flow", {{"layer", "a"}})}));
    EXPECT_EQ(flow.flow_map.value().cells->at(0), (Point{100, 0}));
    auto path = particles(
        part("sim_particles", {},
             {part("sim_path", {}, {part("sim_vertex"), part("sim_vertex", {{"position.y", 3.0}})})}));
    EXPECT_EQ(std::get<PathEmitter>(path.emitter.shape).points, (std::vector<Vec3>{{}, {0, 3, 0}}));
}

TEST(BuildSim, Errors) {
    auto in = [](std::vector<PartNode> children) { return part("sim_particles", {}, std::move(children)); };
    // The second sim_flow has no layer, yet the duplicate is what gets reported, since add_flow
    // tests its flag first. Two stops at offset 0.5 fail because offsets must rise strictly, and a
    // joint cannot name a disabled body.
    const std::pair<PartNode, std::string_view> cases[] = {
        {part("sim_mercurial"), "등록되지 않은 입자 설정"},
        {part("fx_blur"), "잘못된 입자 종류"},
        {part("sim_balls"), "아직 지원하지 않음. 원본의 CPU 색을 읽는 입자 효과"},
        {in({part("sim_point"), part("sim_box")}), "방출기가 둘 이상이다"},
        {in({part("sim_dot"), part("sim_dot")}), "입자 모양은 하나만 고른다"},
        {in({part("sim_flow", {{"layer", "a"}}), part("sim_flow")}), "흐름 지도는 하나만 쓸 수 있다"},
        {in({part("sim_body")}), "입자 시스템에 넣을 수 없는 자식이다"},
        {in({part("sim_path", {}, {part("sim_point")})}), "경로에는 꼭짓점만 넣을 수 있다"},
        {in({part("sim_stop", {{"offset", 0.5}}), part("sim_stop", {{"offset", 0.5}})}),
         "수명 곡선 범위 또는 순서 오류"},
        {part("sim_rigid", {}, {part("sim_body", {{"shape", "circle"}}, {part("sim_corner")})}),
         "다각형만 정점을 받는다"},
        {part("sim_rigid", {},
              {part("sim_body", {{"shape", "polygon"}}, {part("sim_corner"), part("sim_corner")})}),
         "강체 모양 오류"},
        {part("sim_rigid", {}, {part("sim_body", {}, {part("sim_dot")})}), "강체에는 다각형 정점만 넣는다"},
        {part("sim_rigid", {},
              {disabled(part("sim_body", {}, {}, "a")), part("sim_joint", {{"a", "a"}, {"b", "a"}})}),
         "조인트 강체 ID를 찾지 못했다"},
        {part("sim_rigid", {}, {part("sim_dot")}), "강체 세계에는 강체만 넣을 수 있다"},
        {part("sim_waves", {}, {part("sim_dot")}), "수면에는 충격만 넣을 수 있다"},
        {part("sim_caustics", {{"surface", "s"}}, {part("sim_drop")}),
         "외부 수면과 자체 파동을 동시에 지정할 수 없다"},
        {part("sim_caustics", {{"surface", "s"}}, {disabled(part("sim_drop"))}), ""},
    };
    for (const auto& [node, message] : cases) EXPECT_EQ(error_of(node), message) << node.kind;
    EXPECT_EQ(error_of(part("sim_hair"), -1), "시각이 고정 간격 범위를 벗어났다");
}

TEST(BuildSim, RigidWorld) {
    auto corner = [](double x, double y) { return part("sim_corner", {{"x", x}, {"y", y}}); };
    // The joint comes before the bodies it names, so its IDs can be resolved only once the bodies
    // are known. Bodies are numbered in their own order, not counting the joint: one is 0 and two
    // is 1.
    auto world = build<RigidWorldConfig>(part(
        "sim_rigid", {},
        {part("sim_joint", {{"type", "spring"}, {"a", "two"}, {"b", "one"}, {"length", 5.0}, {"a.x", 1.0}}),
         part("sim_body", {{"shape", "box"}, {"width", 10.0}, {"height", 4.0}}, {}, "one"),
         part("sim_body", {{"shape", "polygon"}}, {corner(0, 0), corner(1, 0), corner(0, 1)}, "two")}));
    ASSERT_EQ(world.bodies.size(), 2u);
    EXPECT_TRUE(world.bodies[0].box);
    // Half of the width and height, which are 10 and 4.
    EXPECT_EQ(world.bodies[0].size_a, 5);
    EXPECT_EQ(world.bodies[0].size_b, 2);
    EXPECT_EQ(world.corners[1], (std::vector<Point>{{0, 0}, {1, 0}, {0, 1}}));
    const RigidJoint& joint = world.joints.at(0);
    EXPECT_EQ(joint.kind, RigidJoint::Kind::Spring);
    EXPECT_EQ(joint.body_a, 1u);
    EXPECT_EQ(joint.body_b, 0u);
    EXPECT_EQ(joint.length, 5);
    EXPECT_EQ(joint.anchor_a, (Point{1, 0}));
}

TEST(BuildSim, Water) {
    auto impacts = [](PropMap drop, double time) {
        return build<WaveConfig>(part("sim_waves", {}, {part("sim_drop", std::move(drop))}), time).impacts;
    };
    // With frequency 0 the drop strikes on a single step. At 120 steps a second, that is the one
    // at 1 s: neither just before it nor a step later.
    PropMap once{{"time", 1.0}, {"frequency", 0.0}, {"amplitude", 3.0}};
    EXPECT_EQ(impacts(once, 119.9 / 120).size(), 0u);
    ASSERT_EQ(impacts(once, 1).size(), 1u);
    EXPECT_EQ(impacts(once, 1)[0].strength, 3);
    EXPECT_EQ(impacts(once, 121.0 / 120).size(), 0u);
    // The strength follows a sine: 3 sin 90° = 3 at the start, and after 0.25 s at 2 Hz, half a
    // cycle later, 3 sin 270° = -3.
    PropMap swinging{{"time", 1.0}, {"frequency", 2.0}, {"phase", 90.0}, {"amplitude", 3.0}};
    EXPECT_NEAR(impacts(swinging, 1).at(0).strength, 3, 1e-12);
    EXPECT_NEAR(impacts(swinging, 1.25).at(0).strength, -3, 1e-9);

    int drops = 0;
    // The rate sets the share of steps with a drop: 120 a second fills every step, 0 none, and 30
    // about a quarter, or 300 of 1200.
    for (int step = 0; step < 1200; ++step) {
        double time = step / sim_steps_per_second;
        EXPECT_TRUE(*raindrop_at_step(100, 50, 3, time, 120));
        EXPECT_FALSE(*raindrop_at_step(100, 50, 3, time, 0));
        drops += raindrop_at_step(100, 50, 3, time, 30)->has_value();
    }
    EXPECT_NEAR(drops, 300, 60);
    EXPECT_EQ(fmt_sim_error(raindrop_at_step(1, 1, 0, 0, 121).error()), "빗방울은 초당 0~120개");
}

TEST(BuildSim, Pieces) {
    auto shatter = build<ShatterConfig>(part("sim_shatter", {{"pattern", "glass"}, {"columns", 3.0}}));
    EXPECT_EQ(shatter.kind, "shatter");
    EXPECT_EQ(shatter.pattern, ShatterConfig::Pattern::Glass);
    EXPECT_EQ(shatter.columns, 3u);
    PartNode odd = part("sim_polly");
    // Set after the part is made, so this value does not pass through build_part_node but goes
    // straight to the builder.
    odd.props["pattern"] = "hexagon";
    EXPECT_EQ(error_of(odd), "미지원 조각 모양");
    EXPECT_FALSE(build<HairConfig>(part("sim_hair")).layer);
    EXPECT_EQ(build<HairConfig>(part("sim_hair", {{"layer", "a"}})).layer, "a");
    EXPECT_EQ(build<CardsConfig>(part("sim_cards", {{"scale.x", 2.0}})).scale.x, 2);
}

TEST(Mercury, DrawsTheMetalWhereItIsDense) {
    MercuryLook look{0.5, {0, 0, 2}, 18, 1, {0.5, 0.5, 0.5, 1}};
    ParticleFrame frame;
    frame.samples.resize(1);
    // Centred on pixel (20, 15), whose middle is at (20.5, 15.5). The z of 0.5 makes the first
    // drawing fail until flatten_mercury has run.
    frame.samples[0] = {{1, 1, 1, 1}, 0, {20.5, 15.5, 0.5}, {}, 10, 0};
    auto text = [&](uint32_t width, uint32_t height) {
        auto picture = draw_mercury(look, frame, width, height);
        return picture ? "" : fmt_sim_error(picture.error());
    };
    EXPECT_EQ(text(40, 30), "수은 입자 범위 오류");
    flatten_mercury(frame);
    EXPECT_EQ(text(4097, 10), "수은은 4096 이하 2D와 양수 경계값이 필요하다");
    LinearPicture picture = *draw_mercury(look, frame, 40, 30);
    for (uint32_t y = 0; y < 30; ++y) {
        for (uint32_t x = 0; x < 40; ++x) {
            // d is the squared distance from the particle in units of its size, 10, so the field
            // falls from 1 at the centre to 0 at 10 pixels. At 5 pixels d is 0.25 and the field
            // 0.5625, so the alpha clamps to 1; at 6 pixels the field is 0.4096 and the alpha 0.
            double d = (std::pow(x - 20.0, 2) + std::pow(y - 15.0, 2)) / 100,
                   field = std::pow(std::max(0.0, 1 - d), 2);
            EXPECT_NEAR(picture.pixels[y * 40 + x].a, std::clamp((field - 0.5) * 10 + 0.5, 0.0, 1.0), 1e-6);
        }
    }
    // In the middle, the metal faces the light.
    double linear = std::pow((0.5 + 0.055) / 1.055, 2.4);
    EXPECT_NEAR(picture.pixels[15 * 40 + 20].g, linear * (1 + 0.24 + 0.22), 1e-6);
    look.gloss = 0;
    EXPECT_EQ(text(40, 30), "수은 조명·재질 오류");
}

}  // namespace
}  // namespace stage
