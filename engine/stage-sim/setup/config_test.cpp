/*
 * Checks the rules for configurations and pictures, the conversion of pictures to colour grids and
 * flow maps, and the numbers that the presets produce. Failures are compared by their formatted
 * message, with an empty string for success, so a changed wording breaks these tests too. Each
 * configuration case changes a fresh default, and the presets go through the same check that those
 * cases exercise.
 */
#include "stage-sim/setup/config.h"

#include <gmock/gmock.h>

#include "stage-sim/setup/presets.h"
#include "stage-sim/step.h"

namespace stage {
namespace {

using Config = ParticleSystemConfig;

template <class T>
std::string error_of(const Result<T, SimError>& result) {
    return result ? "" : fmt_sim_error(result.error());
}

TEST(SimConfig, Check) {
    constexpr std::string_view emitter = "방출기 위치·수명·방출률·방향·속도 범위 오류";
    constexpr std::string_view shape = "방출기 모양 또는 격자 색 배열 오류";
    constexpr std::string_view curve = "수명 곡선 범위 또는 순서 오류";
    constexpr std::string_view planes = "충돌 평면 또는 반발·미끄럼 계수 오류";
    constexpr std::string_view forces = "힘의 중심·축·세기·파장 오류";
    struct Case {
        std::string_view message;
        // A plain function pointer, so the lambdas in the table can't capture anything.
        void (*change)(Config& c);
    };
    const Case cases[] = {
        {"", [](Config&) {}},
        {"형태 파동 범위 오류",
         [](Config& c) {
             c.shape_motion = WaveMotion{1, 0, 1};
         }},
        {"별 위상 범위 오류",
         [](Config& c) {
             // NaN makes every ordered comparison false, so a rule that only looks for values
             // outside the range would let it through.
             c.shape_motion = StarPulse{NAN, 0};
         }},
        {"입자 표시 편차 오류", [](Config& c) { c.size_variation = NAN; }},
        {"흐름 지도 오류",
         [](Config& c) {
             c.flow_map = FlowMap{nullptr, 1, 1};
         }},
        {emitter,
         [](Config& c) {
             // This breaks two rules, with a negative rate and a plane without a normal. The
             // emitter's message must win, which fixes the order of the rules.
             c.emitter.rate = -1, c.planes = {{{}, {}, 0, 0}};
         }},
        {emitter, [](Config& c) { c.emitter.lifetime = 0; }},
        {"",
         [](Config& c) {
             // Both limits are inclusive. The next two cases go just past one of them each.
             c.bursts = {{max_sim_time, max_particles}};
         }},
        {"시각이 고정 간격 범위를 벗어났다",
         [](Config& c) {
             c.bursts = {{std::nextafter(max_sim_time, 1e9), 1}};
         }},
        {"폭발 개수 초과",
         [](Config& c) {
             c.bursts = {{0, max_particles + 1}};
         }},
        {shape, [](Config& c) { c.emitter.shape = PathEmitter{{{}}}; }},
        {shape,
         [](Config& c) {
             c.emitter.shape = BoxEmitter{{1, -1, 1}};
         }},
        {shape, [](Config& c) { c.emitter.shape = SphereEmitter{0}; }},
        {shape,
         [](Config& c) {
             // A grid of 3 by 2 cells needs six colours, not five. No colours at all are fine, as
             // the next case shows.
             c.emitter.shape = GridEmitter{std::vector<Rgba>(5), 1, 1, 3, 2};
         }},
        {"",
         [](Config& c) {
             c.emitter.shape = GridEmitter{{}, 1, 1, 3, 2};
         }},
        {"가속도 또는 저항 오류", [](Config& c) { c.drag = -1; }},
        {forces,
         [](Config& c) {
             c.forces = {Vortex{{}, {0, 0, 0}, 1}};
         }},
        {forces,
         [](Config& c) {
             c.forces = {Turbulence{0, 1}};
         }},
        {planes,
         [](Config& c) {
             c.planes = {{{}, {0, 1, 0}, 1.5, 0}};
         }},
        {curve, [](Config& c) { c.lifetime_curve.clear(); }},
        {curve, [](Config& c) { c.lifetime_curve.push_back({}); }},
        {curve, [](Config& c) { c.lifetime_curve[0].size = -1; }},
        {"", [](Config& c) { c.lifetime_curve[0].size = 0; }},
        {"줄무늬 길이 오류",
         [](Config& c) {
             c.look = {ParticleLook::Kind::Streak, 0, 0, -1};
         }},
        {"",
         [](Config& c) {
             // Negative zero compares equal to zero, so it must pass where -1 fails.
             c.look = {ParticleLook::Kind::Streak, 0, 0, -0.0};
         }},
        {"조각 격자 오류",
         [](Config& c) {
             c.look = {ParticleLook::Kind::Fragment, 1, 4097, 0};
         }},
    };
    for (const Case& c : cases) {
        Config config = new_sim_config();
        c.change(config);
        // Several cases share a message, so a failure also prints the index of its case.
        EXPECT_EQ(error_of(check_sim_config(config)), c.message) << &c - cases;
    }
}

LinearPicture picture(uint32_t width, uint32_t height) {
    LinearPicture picture{std::vector<Rgba>(size_t(width) * height), width, height};
    for (size_t i = 0; i < picture.pixels.size(); ++i) picture.pixels[i] = {float(i % width), 0, 0, 1};
    return picture;
}

TEST(SimConfig, Pictures) {
    constexpr std::string_view broken = "선형 premul 그림 크기 또는 성분 오류";
    auto check = [](Rgba pixel) { return error_of(check_linear_picture({{pixel}, 1, 1})); };
    EXPECT_EQ(check({0, 0, 0, 0}), "");
    // Colour multiplied by an alpha of zero must be zero, so red without alpha is broken.
    EXPECT_EQ(check({0.1f, 0, 0, 0}), broken);
    EXPECT_EQ(check({65504, 0, 0, 1}), "");
    EXPECT_EQ(check({65505, 0, 0, 1}), broken);
    EXPECT_EQ(error_of(check_linear_picture({{}, 1, 1})), broken);

    LinearPicture wide = picture(100, 100);
    for (Rgba& pixel : wide.pixels) pixel.r /= 100;
    auto grid = build_colour_grid(wide, 24, 16);
    ASSERT_EQ(grid->size(), 24u * 16);
    // Pairs of a cell and the pixel column under its middle: cell 1 of 24 has its middle at 1.5 *
    // 100 / 24 = 6.25, so it takes column 6.
    for (auto [cell, x] : {std::pair(0, 2), {1, 6}, {2, 10}, {23, 97}}) {
        double v = x / 100.0f;
        // The sRGB curve without its linear part near black, which isn't needed because the
        // smallest value here is 0.02.
        EXPECT_NEAR((*grid)[cell].r, 1.055 * std::pow(v, 1 / 2.4) - 0.055, 1e-6) << cell;
    }
    auto half = build_colour_grid({{{0.25, 0.25, 0, 0.5}}, 1, 1}, 1, 1);
    // Alpha is divided out before encoding: 0.25 / 0.5 is 0.5 in linear light, which encodes to
    // about 0.735.
    EXPECT_NEAR(half->at(0).r, 0.7353570, 1e-6);
    EXPECT_EQ(half->at(0).a, 0.5);
    // This grid is also larger than the picture, but the limit of a million cells is reported
    // first.
    EXPECT_EQ(error_of(build_colour_grid(wide, 1000, 1001)), "색 격자가 100만 칸을 넘었다");
    EXPECT_EQ(error_of(build_colour_grid(wide, 101, 1)), "그림보다 크거나 잘못된 조각 격자");

    FlowMap flow = build_flow_map({{{0.5, 1, 0, 1}, {0, 0, 0, 0}}, 2, 1}, 10);
    // Half red means no horizontal push and full green the whole strength of 10 downwards. The
    // transparent pixel pushes nowhere.
    EXPECT_EQ(*flow.cells, (std::vector<Point>{{0, 10}, {0, 0}}));
}

TEST(SimConfig, Presets) {
    for (std::string_view name :
         {"rain", "snow", "foam", "form", "stars", "world", "bubbles", "systems", "playground"}) {
        auto config = build_sim_preset(name, 1920, 1080, 5);
        ASSERT_TRUE(config) << name;
        EXPECT_EQ(error_of(check_sim_config(*config)), "") << name;
        EXPECT_EQ(config->seed, 5u);
        EXPECT_EQ(config->view.has_value(), name == "world");
    }
    auto rain = build_sim_preset("rain", 1920, 1080, 5);
    // 1.1 * 1920 is 2112 and 1.7 * 1080 is 1836. The comparison has no tolerance.
    EXPECT_EQ(rain->emitter, (Emitter{BoxEmitter{{2112, 0, 0}}, {960, 0, 0}, 650, 2, 97, 0, 0, 1836, 0.22}));

    LinearPicture small = picture(10, 5);
    auto balls = build_sim_preset("balls", 200, 100, 5, &small);
    ASSERT_TRUE(balls);
    // The picture has fewer than 24 by 16 pixels, so each of its 10 * 5 pixels becomes a ball, 200
    // / 10 = 20 pixels wide.
    EXPECT_EQ(balls->bursts, (std::vector<Burst>{{0, 50}}));
    EXPECT_EQ(balls->lifetime_curve[0].size, 20);
    auto stars = build_star_grid_preset(200, 100, small, 3, 2, 5);
    ASSERT_TRUE(stars);
    EXPECT_EQ(stars->bursts, (std::vector<Burst>{{0, 6}}));
    EXPECT_TRUE(stars->additive);

    EXPECT_EQ(error_of(build_sim_preset("rain", 0, 100, 0)), "프리셋 출력 크기 오류");
    EXPECT_EQ(error_of(build_sim_preset("mercurial", 1, 1, 0)), "등록되지 않은 입자 설정");
    EXPECT_EQ(error_of(build_sim_preset("balls", 1, 1, 0)), "공 액션은 레이어가 필요하다");
}

}  // namespace
}  // namespace stage
