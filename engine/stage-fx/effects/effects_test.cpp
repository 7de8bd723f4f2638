// Tests what is special about single effects. catalogue_test.cpp tests what they have in common.
#include <cmath>

#include "stage-fx/effects/cells.h"
#include "stage-fx/effects/taps.h"
#include "stage-fx/test_pictures.h"

namespace stage {
namespace {

// Covers columns -6 to 33 and rows 4 to 33. The tests below repeat these bounds as numbers, so
// changing it means changing them too.
constexpr PixelRect place = {-6, 4, 40, 30};

// Plans each effect for a square of 100 and compares the rectangle it asks for. Some rows can be
// worked out by hand: a box radius of 5.5 with 2.5 iterations grows by 3 * 6 = 18, and a
// directional blur of 4000 takes 4 passes and grows by 2000 + 4 along its way and by 4 across it.
TEST(Effects, GrowAsFarAsTheyReach) {
    using Text = std::string;
    const struct {
        std::string_view kind;
        EffectSettings settings;
        PixelRect output;
        // Rows that leave this out run at scale 1. The texture row sets 2, so its radius of 2.3
        // becomes 4.6 and needs 5 texels.
        float scale = 1;
    } cases[] = {
        {"gaussian_blur", {{"blurriness", 30.0}}, {-30, -30, 160, 160}},
        {"gaussian_blur", {{"blurriness", 30.0}, {"dimensions", Text("vertical")}}, {0, -30, 100, 160}},
        {"gaussian_blur", {{"blurriness", 30.0}, {"repeat_edge", true}}, {0, 0, 100, 100}},
        {"gaussian_blur", {{"blurriness", 10.0}, {"kernel", Text("triangle")}}, {-11, -11, 122, 122}},
        {"box_blur", {{"blur_radius", 10.0}}, {-30, -30, 160, 160}},
        {"box_blur", {{"blur_radius", 5.5}, {"iterations", 2.5}}, {-18, -18, 136, 136}},
        {"cross_blur", {{"radius_x", 9.0}}, {-9, 0, 118, 100}},
        {"channel_blur", {{"red_blurriness", 10.0}}, {0, 0, 100, 100}},
        {"channel_blur", {{"alpha_blurriness", 9.0}}, {-9, -9, 118, 118}},
        {"directional_blur", {{"blur_length", 10.0}, {"direction", 90.0}}, {-6, -2, 112, 104}},
        {"directional_blur", {{"blur_length", 4000.0}}, {-4, -2004, 108, 4108}},
        {"drop_shadow", {}, {0, 0, 104, 104}},
        {"drop_shadow", {{"distance", 0.0}, {"spread", 2.5}, {"softness", 6.0}}, {-10, -10, 120, 120}},
        {"drop_shadow", {{"distance", 10.0}, {"direction", 0.0}, {"shadow_only", true}}, {0, -10, 100, 100}},
        {"blended_shadow", {}, {0, 0, 104, 104}},
        {"glow", {{"glow_dimensions", Text("vertical")}}, {0, -10, 100, 120}},
        {"glow", {{"glow_intensity", 0.0}, {"composite_original", Text("none")}}, {-10, -10, 120, 120}},
        {"bevel_emboss", {}, {0, 0, 100, 100}},
        {"bevel_emboss", {{"style", Text("emboss")}, {"size", 8.0}}, {-13, -13, 126, 126}},
        {"outer_glow", {{"size", 0.0}}, {0, 0, 100, 100}},
        {"wave_warp", {{"direction", 90.0}}, {0, -12, 100, 124}},
        {"wave_refraction", {{"dispersion", -3.0}}, {-12, -12, 124, 124}},
        {"light_rays", {{"radius", 100.0}}, {-103, -103, 306, 306}},
        {"light_rays", {{"radius", 0.0}, {"transfer_mode", Text("rays_only")}}, {-1, -1, 102, 102}},
        {"texture", {{"radius", 2.3}}, {-5, -5, 110, 110}, 2},
        // Texels move away from the centre, by the inverse of the scale at which they are read.
        {"radial_blur", {{"amount", 100.0}, {"type", Text("zoom")}}, {-1, -1, 202, 202}},
        {"radial_blur", {{"amount", 360.0}}, {-143, -143, 286, 286}},
    };
    for (const auto& [kind, settings, output, scale] : cases) {
        const auto plan = plan_on_paper(kind, settings, {0, 0, 100, 100}, {.scale = scale});
        ASSERT_TRUE(plan) << kind;
        EXPECT_EQ(plan->output, output) << kind << " " << debug_pixel_rect(plan->output);
    }
}

TEST(Effects, TellWhenThereIsNoRoom) {
    const std::string outer = "outer_bevel";
    const struct {
        std::string_view kind;
        EffectSettings settings;
        std::string_view message;
    } cases[] = {
        {"gaussian_blur", {{"blurriness", 9.0}}, "결과 사각형이 너무 크다"},
        {"box_blur", {{"blur_radius", 9.0}}, "결과 사각형이 너무 크다"},
        {"directional_blur", {{"blur_length", 9.0}}, "결과 사각형이 너무 크다"},
        {"bevel_emboss", {{"style", outer}}, "결과 사각형이 너무 크다"},
        {"drop_shadow", {{"softness", 9.0}}, "그림자 사각형이 너무 크다"},
        {"blended_shadow", {{"spread", 9.0}}, "그림자 사각형이 너무 크다"},
        {"backdrop_blur", {}, "뒤 그림 사각형이 너무 크다"},
        {"radial_blur", {{"amount", 90.0}}, "방사 흐림 사각형이 너무 크다"},
    };
    for (const auto& [kind, settings, message] : cases) {
        // The picture begins at the smallest int32_t, so there is no room to grow to the left.
        const auto plan = plan_on_paper(kind, settings, {INT32_MIN, 0, 9, 9});
        // An error exists only if planning failed, so a success must end the test before it is
        // read.
        ASSERT_FALSE(plan) << kind;
        EXPECT_EQ(fmt_effect_error(plan.error()), message) << kind;
    }
}

// A chain of passes with n taps each covers n to the power of the passes. These cases fix how the
// two are chosen, on which spacing and reach in the directional blur depend.
TEST(Effects, ChainTheirTaps) {
    const auto chain = [](double samples, int max_passes = 4) {
        const TapChain chain = chain_taps(samples, max_passes);
        return std::pair(chain.passes, chain.taps);
    };
    // Even one sample gets two taps, since the directional blur divides by the number of samples
    // minus one.
    EXPECT_EQ(chain(1), std::pair(1, 2));
    EXPECT_EQ(chain(32), std::pair(1, 32));
    EXPECT_EQ(chain(33), std::pair(2, 6));
    EXPECT_EQ(chain(101), std::pair(3, 5));
    EXPECT_EQ(chain(4096), std::pair(4, 8));
    // Beyond 8 taps in 4 passes the chain stops growing, so the samples lie further apart.
    EXPECT_EQ(chain(1e12), std::pair(4, 8));
    // With 6 passes allowed, 5 of 7 taps make 16807, as 5 of 6 would make only 7776.
    EXPECT_EQ(chain(8001, 6), std::pair(5, 7));
}

TEST(Mosaic, AveragesWhatEachBlockHas) {
    const TestPicture disc = colored_disc(place);
    // Neither side divides both 40 and 30, so blocks at the right or bottom edge are cut off.
    for (int side : {4, 25}) {
        const TestPicture blocks = run_effect("mosaic", {{"block_size", double(side)}}, disc);
        TestPicture expected(place);
        for (int y = 0; y < 30; ++y)
            for (int x = 0; x < 40; ++x) {
                // Counts from the picture's corner, not from the origin, as the blocks start
                // there.
                const int left = x / side * side, top = y / side * side;
                Vec4 sum;
                float count = 0;
                // A cut block averages just the texels it has. At side 25 the last one is 15 by 5,
                // so its sum is divided by 75 and not by 625.
                for (int v = top; v < std::min(top + side, 30); ++v)
                    for (int u = left; u < std::min(left + side, 40); ++u, ++count) {
                        const Vec4 c = disc.at(u + place.x, v + place.y);
                        sum = {sum.x + c.x, sum.y + c.y, sum.z + c.z, sum.w + c.w};
                    }
                expected(x + place.x, y + place.y) = {sum.x / count, sum.y / count, sum.z / count,
                                                      sum.w / count};
            }
        expect_same(blocks, expected, 0.001f, "side " + std::to_string(side));
    }
}

TEST(LightSweep, StaysInItsBandAndInTheLayer) {
    TestPicture layer(place, {0.25f, 0.25f, 0.25f, 0.5f});
    // Empties the column through the middle of the band, where light would show if it ignored
    // alpha.
    for (int y = 4; y < 34; ++y) layer(12, y) = {};
    const TestPicture lit = run_effect("light_sweep",
                                       {{"center_x", 12.5},
                                        {"direction", 0.0},
                                        {"width", 8.0},
                                        {"shape", std::string("sharp")},
                                        {"edge_intensity", 0.0}},
                                       layer);
    EXPECT_FLOAT_EQ(lit.at(12, 9).w, 0) << "the layer's alpha never changes";
    EXPECT_FLOAT_EQ(lit.at(13, 9).x, 0.5) << "(0.5 + 0.5) of half alpha";
    // The band reaches 4 to each side of 12.5. Column 16 has its centre at 16.5, exactly 4 away,
    // and stays dark; column 9 is 3 away and lit.
    EXPECT_FLOAT_EQ(lit.at(16, 9).x, 0.25) << "the band ends before its width";
    EXPECT_FLOAT_EQ(lit.at(9, 9).x, 0.5);
}

TEST(LightRays, LeaveTheCentre) {
    TestPicture spot(place);
    spot(10, 18) = {1, 1, 1, 1};
    const TestPicture rays = run_effect("light_rays",
                                        {{"center_x", 0.5},
                                         {"center_y", 18.5},
                                         {"radius", 10.0},
                                         {"warp_softness", 0.0},
                                         {"transfer_mode", std::string("rays_only")}},
                                        spot);
    // The spot's centre is 10 from the rays' centre, and a radius of 10 carries it from column 10
    // to 20. So 11 texels share its light.
    for (int x : {10, 13, 20}) EXPECT_NEAR(rays.at(x, 18).w, 1 / 11.0, 0.001) << x;
    EXPECT_FLOAT_EQ(rays.at(9, 18).w, 0);
    EXPECT_FLOAT_EQ(rays.at(21, 18).w, 0);
}

TEST(RadialBlur, KeepsTheLightOfTheLayer) {
    TestPicture spot(place);
    spot(20, 18) = {1, 1, 1, 1};
    // This is the middle of texel (10, 18), so the spot lies 10 to its right.
    const EffectSettings centre = {{"center_x", 10.5}, {"center_y", 18.5}, {"amount", 60.0}};
    const TestPicture turned = run_effect("radial_blur", centre, spot);
    float sum = 0, furthest = 0;
    for (int y = turned.rect.y; y < turned.rect.bottom(); ++y)
        for (int x = turned.rect.x; x < turned.rect.right(); ++x) {
            const float a = turned.at(x, y).w;
            sum += a;
            if (a > 0.01) furthest = std::max(furthest, std::abs(std::hypot(x - 10.f, y - 18.f) - 10));
        }
    EXPECT_NEAR(sum, 1, 0.05);
    EXPECT_LT(furthest, 1.5) << "it stays on its circle";
    // The offset (9, 4) is about 24 degrees from the spot, within the 30 to each side that an
    // amount of 60 allows; (3, 9) is about 72 degrees away.
    EXPECT_GT(turned.at(19, 22).w, 0.03);
    EXPECT_FLOAT_EQ(turned.at(13, 27).w, 0) << "beyond half the angle";
}

TEST(Waves, MoveOnWithTime) {
    const TestPicture disc = colored_disc(place);
    const EffectSettings fast = {{"wave_speed", 2.0}, {"wavelength", 20.0}, {"amplitude", 5.0}};
    const TestPicture start = run_effect("wave_warp", fast, disc, {.time = 0.1});
    // At 2 waves a second, 3.5 seconds move the picture by 7 whole waves, so it looks the same.
    expect_same(run_effect("wave_warp", fast, disc, {.time = 3.6}), start, 0.001f, "seven waves later");
    EffectSettings turned = fast;
    // After 0.1 seconds a fifth of a wave has passed, which is 72 of 360 degrees.
    turned.push_back({"phase", 72.0});
    expect_same(run_effect("wave_warp", turned, disc), start, 0.001f, "the phase of that time");
}

TEST(Sharpening, LeavesEvenAreasAlone) {
    const TestPicture even(place, {0.3f, 0.2f, 0.1f, 0.5f});
    expect_same(run_effect("sharpen", {{"sharpen_amount", 3.0}}, even), even, 0.001f, "sharpen");
    expect_same(run_effect("unsharp_mask", {{"amount", 3.0}, {"radius", 3.0}}, even), even, 0.001f,
                "unsharp_mask");

    TestPicture step = even;
    for (int y = 4; y < 34; ++y)
        for (int x = 10; x < 34; ++x) step(x, y) = {0.5f, 0.5f, 0.5f, 0.5f};
    const TestPicture sharp = run_effect("sharpen", {{"sharpen_amount", 0.5}}, step);
    // The difference between the straight colours 1 and 0.6, at half alpha.
    EXPECT_NEAR(sharp.at(10, 10).x, 0.5 + 0.5 * 0.4 * 0.5, 0.001);
    EXPECT_NEAR(sharp.at(9, 10).x, 0.3 - 0.5 * 0.4 * 0.5, 0.001);
    // No channel differs by more than 0.8 across the step in straight colours, which is below the
    // threshold, so nothing is sharpened.
    const EffectSettings high = {{"amount", 3.0}, {"radius", 3.0}, {"threshold", 0.9}};
    expect_same(run_effect("unsharp_mask", high, step), step, 0.001f, "threshold");
}

TEST(OuterGlow, LiesBehindTheLayer) {
    TestPicture layer(place);
    for (int x = 10; x < 20; ++x) layer(x, 10) = {0, 0, 0, 1};
    const EffectSettings glow = {
        {"size", 0.0}, {"spread", 1.0}, {"opacity", 1.0}, {"color", Rgba{1, 0, 0, 1}}};
    expect_same(run_effect("outer_glow", glow, layer), layer, 0, "opaque texels hide it");
    // This texel hides a quarter of the red behind it, so 0.75 shows, and the alphas fill up to 1.
    layer(12, 10) = {0, 0, 0, 0.25f};
    const Vec4 lit = run_effect("outer_glow", glow, layer).at(12, 10);
    EXPECT_NEAR(lit.x, 0.75, 0.001);
    EXPECT_NEAR(lit.w, 1, 0.001);
}

// Unsigned arithmetic wraps, so negative cells and overflowing products give defined values. The
// result must match the effect's own hash bit for bit, since the test compares the dots with no
// tolerance.
uint32_t hash3(int32_t x, int32_t y, uint32_t seed) {
    uint32_t h = seed ^ (uint32_t(x) * 0x27d4eb2du) ^ (uint32_t(y) * 0x165667b1u);
    h ^= h >> 16;
    h *= 0x85ebca6bu;
    h ^= h >> 13;
    h *= 0xc2b2ae35u;
    return h ^ (h >> 16);
}

TEST(Noise, PutsItsDotsByTheHashOfTheCell) {
    const TestPicture white(place, {1, 1, 1, 1});
    // The two seeds fill all 32 bits and join to the 0xffffffff used below.
    const EffectSettings dots = {{"size_x", 3.0},      {"size_y", 2.0},
                                 {"density", 0.4},     {"color", Rgba{0, 0, 0, 1}},
                                 {"seed", 16777215.0}, {"seed_high", 255.0}};
    TestPicture expected = white;
    for (int y = 4; y < 34; ++y)
        for (int x = -6; x < 34; ++x) {
            // Rounds down also for negative columns: x = -5 gives -4.5 / 3 = -1.5 and so cell -2,
            // where integer division would give -1. Rows start at 4, so there it is enough.
            const int column = int(std::floor((x + 0.5) / 3)), row = y / 2;
            if (hash3(column, row, 0xffffffff) < 0.4 * 4294967296.0) expected(x, y) = {0, 0, 0, 1};
        }
    expect_same(run_effect("noise", dots, white), expected, 0, "dots");
    EXPECT_EQ(run_effect("noise", {{"density", 1.0}}, TestPicture(place)).at(3, 9).w, 0)
        << "nothing on nothing";
}

// A grey dot over a different grey, for each formula.
TEST(Noise, BlendsAsDesignToolsDo) {
    const double b = 0.25, s = 0.75;
    // Overlay multiplies because b is below a half, giving 0.375, and hard light screens because s
    // is above it, giving 0.625. Both colours are grey, so hue, saturation and colour leave b as
    // it is, while luminosity takes s.
    const std::pair<std::string, double> cases[] = {{"normal", s},
                                                    {"multiply", b * s},
                                                    {"screen", b + s - b * s},
                                                    {"overlay", 2 * b * s},
                                                    {"darken", b},
                                                    {"lighten", s},
                                                    {"color_dodge", 1},
                                                    {"color_burn", 0},
                                                    {"hard_light", b + 0.5 - b * 0.5},
                                                    {"soft_light", b + 0.5 * b * (1 - b)},
                                                    {"difference", 0.5},
                                                    {"exclusion", b + s - 2 * b * s},
                                                    {"hue", b},
                                                    {"saturation", b},
                                                    {"color", b},
                                                    {"luminosity", s},
                                                    {"linear_burn", 0},
                                                    {"linear_dodge", 1}};
    // A new blend mode must get a case here, or the counts differ.
    EXPECT_EQ(std::size(cases), design_blend_names.size());
    const TestPicture layer({0, 0, 2, 2}, {float(b), float(b), float(b), 1});
    for (const auto& [mode, value] : cases) {
        const EffectSettings dots = {
            {"blend_mode", mode}, {"space", std::string("gamma")}, {"color", Rgba{s, s, s, 1}}};
        EXPECT_NEAR(run_effect("noise", dots, layer).at(0, 0).x, value, 0.004) << mode;
    }
}

TEST(Texture, MovesTexelsWithinItsRadius) {
    const TestPicture disc = colored_disc(place);
    const TestPicture rough =
        run_effect("texture", {{"radius", 3.0}, {"size_x", 1.0}, {"size_y", 1.0}}, disc);
    for (int y = rough.rect.y; y < rough.rect.bottom(); ++y)
        for (int x = rough.rect.x; x < rough.rect.right(); ++x) {
            const Vec4 c = rough.at(x, y);
            bool found = false;
            for (int v = -3; v <= 3 && !found; ++v)
                for (int u = -3; u <= 3 && !found; ++u) {
                    const Vec4 from = disc.at(x + u, y + v);
                    // Allows 3.8 for a radius of 3, because rounding to whole texels can add half
                    // a diagonal, about 0.71. An offset of (3, 3) is 4.24 long and doesn't count.
                    found = std::hypot(u, v) < 3.8 && std::abs(from.x - c.x) + std::abs(from.w - c.w) < 0.002;
                }
            ASSERT_TRUE(found) << x << ", " << y;
        }
}

// When a picture is turned, the cells turn with it.
TEST(Cells, FollowATransformedPicture) {
    EffectParams params = *evaluate_effect_params(*find_effect_def("texture"), "", {});
    const double scale = 2;
    params.grid = Affine::translate({5, -3}) * Affine::rotate(0.3) * Affine::scale(0.5, 0.8);
    const CellGrid grid = cell_grid(params, scale);
    const Point layer = {37, 21};
    // Goes from the layer to the document and then to output texels, the way that the grid must
    // undo.
    const Point p = *params.grid * layer * scale;
    // The cells are 4 wide here, so 37 / 4 = 9.25: the column isn't rounded yet.
    EXPECT_NEAR(grid.x.x * p.x + grid.x.y * p.y + grid.x.z, layer.x / 4, 1e-4);
    EXPECT_NEAR(grid.y.x * p.x + grid.y.y * p.y + grid.y.z, layer.y / 4, 1e-4);
    EXPECT_EQ(grid.x.w, 1);
}

}  // namespace
}  // namespace stage
