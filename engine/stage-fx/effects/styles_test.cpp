// Tests shadows, glows and bevels.
#include <cmath>
#include <random>

#include "stage-fx/effects/silhouette.h"
#include "stage-fx/test_pictures.h"

namespace stage {
namespace {

// Starts left of zero, so that mistakes with negative coordinates show up. It leaves at least 10
// texels around the square below.
constexpr PixelRect place = {-6, 4, 40, 30};

// A square of 10 by 10 texels with transparent surroundings.
TestPicture square(Vec4 color) {
    TestPicture picture(place);
    for (int y = 14; y < 24; ++y)
        for (int x = 8; x < 18; ++x) picture(x, y) = color;
    return picture;
}

// Follows the definition: each neighbour adds its coverage, as far as the silhouette still reaches from it.
TestPicture morph_slowly(const TestPicture& picture, const PixelRect& target, double distance, float gain) {
    const double length = std::abs(distance);
    const int radius = int(std::ceil(length));
    // Shrinking is growing what lies outside, so coverage is inverted before the search and again
    // after it.
    const auto turned = [&](float a) { return distance < 0 ? 1 - a : a; };
    TestPicture result(target);
    for (int y = target.y; y < target.bottom(); ++y)
        for (int x = target.x; x < target.right(); ++x) {
            double best = 0;
            for (int v = -radius; v <= radius; ++v)
                for (int u = -radius; u <= radius; ++u) {
                    const float a = turned(std::clamp(picture.at(x + u, y + v).w * gain, 0.f, 1.f));
                    // Nearly empty texels must not count. Without this test an empty texel would
                    // offer itself `length + 0`, and a distance of 3 would fill the whole picture.
                    if (a >= 1 / 512.f) best = std::max(best, length - std::hypot(u, v) + a);
                }
            const float a = turned(std::clamp(float(best), 0.f, 1.f));
            result(x, y) = {a, a, a, a};
        }
    return result;
}

TEST(Silhouette, GrowsAndShrinks) {
    // Sparse dots, a dense block and a lot of empty space.
    TestPicture picture({-13, 5, 90, 60});
    // The fixed seed repeats the same dots on each run. They stay left of x = 27, which leaves a
    // gap before the block at 38, whose first column is half covered.
    std::mt19937 random(1);
    for (int i = 0; i < 12; ++i) picture(random() % 40 - 13, random() % 60 + 5).w = (random() % 64) / 63.f;
    for (int y = 20; y < 58; ++y)
        for (int x = 38; x < 72; ++x) picture(x, y).w = x == 38 ? 0.5f : 1;

    // 10 texels leave room for the largest growth of 8 and its partly covered edge.
    const PixelRect all = *irect_outset(picture.rect, 10, 10, 10, 10);
    // Covers the gain alone, fractions of a texel, and both directions up to 8.
    for (double distance : {0.0, 0.5, 3.3, 8.0, -0.7, -5.0, -8.0})
        for (float gain : {1.f, 3.f}) {
            // Passes collect in the context, so each case needs a fresh one. Image 0 stands for
            // the single texture given to draw_passes.
            PassContext run{.context = {}, .node = {}};
            const auto image = morph_silhouette(run, {0, picture.rect}, all, all, distance, gain);
            ASSERT_TRUE(image);
            const EffectTexture given = upload(picture);
            const auto drawn = draw_passes(test_runtime(), run, {&given, 1}, *image);
            ASSERT_TRUE(drawn);
            expect_same(download(*drawn), morph_slowly(picture, all, distance, gain), 0.001f,
                        "distance " + std::to_string(distance));
        }

    // For a wide spread, it draws only the area between the layer and the visible part.
    PassContext run{.context = {}, .node = {}};
    const PixelRect layer = {0, 0, 90, 60}, far = {300, 0, 50, 60};
    // The full area would be 90 + 2 * 999 = 2088 texels wide. From the layer's left side to the
    // far side of the visible part it is 350, so the limit of 400 below leaves some slack but
    // fails if the whole area is drawn.
    ASSERT_TRUE(morph_silhouette(run, {0, layer}, *irect_outset(layer, 999, 999, 999, 999), far, 999, 1));
    for (const RecordedPass& pass : run.passes) EXPECT_LE(pass.target.width, 400u);
}

TEST(DropShadow, FallsBehindTheLayer) {
    const std::string original = "original";
    const TestPicture layer = square({0.5f, 0, 0, 0.5f});
    const auto run = [&](EffectSettings settings) {
        for (const EffectSetting& more :
             {EffectSetting{"distance", 6.0}, {"direction", 90.0}, {"opacity", 1.0}})
            settings.push_back(more);
        return run_effect("drop_shadow", settings, layer);
    };
    // The layer covers x from 8 to 17 and its shadow, 6 to the right, from 14 to 23. So 10 shows
    // the layer alone, 16 both, and 20 the shadow alone.
    const auto expect_alpha = [](const TestPicture& picture, float layer, float both, float shadow) {
        EXPECT_NEAR(picture.at(10, 18).w, layer, 0.002);
        EXPECT_NEAR(picture.at(16, 18).w, both, 0.002);
        EXPECT_NEAR(picture.at(20, 18).w, shadow, 0.002);
    };
    // Where both overlap, 0.5 + 0.5 * (1 - 0.5) = 0.75.
    expect_alpha(run({}), 0.5f, 0.75f, 0.5f);
    expect_alpha(run({{"shadow_only", true}}), 0, 0.5f, 0.5f);
    // The silhouette first removes half of the shadow, leaving 0.25. Half of that shows through
    // the layer: 0.5 + 0.125 = 0.625.
    expect_alpha(run({{"show_behind", false}}), 0.5f, 0.625f, 0.5f);
    // The gain makes the silhouette opaque, so nothing of the shadow remains under the layer,
    // while it is full beside it.
    expect_alpha(run({{"show_behind", false}, {"silhouette_gain", 2.0}}), 0.5f, 0.5f, 1);
    // Growing by 2 moves the shadow's last column from 23 to 25, and shrinking by 2 moves it to
    // 21, so 22 is empty.
    EXPECT_NEAR(run({{"spread", 2.0}, {"silhouette_gain", 2.0}}).at(25, 18).w, 1, 0.002);
    EXPECT_NEAR(run({{"spread", -2.0}, {"silhouette_gain", 2.0}}).at(22, 18).w, 0, 0.002);

    // Casts the shadow of the layer as it was before its other effects.
    const PropMap props = {{"source", original}, {"distance", 0.0}, {"shadow_only", true}, {"opacity", 1.0}};
    // The other picture is opaque everywhere. The point checked below lies outside the square, so
    // its alpha can come from nothing but this picture.
    const EffectInputs inputs{.pictures = {{"source", upload(TestPicture(place, {1, 1, 1, 1}))}}};
    const auto full = run_effect_plan(test_runtime(), upload(layer), {"n", "drop_shadow", props}, inputs, {});
    ASSERT_TRUE(full);
    EXPECT_NEAR(download(*full).at(0, 10).w, 1, 0.002);
}

TEST(BlendedShadow, MixesWithWhatLiesBehind) {
    const std::string normal = "normal", screen = "screen";
    const TestPicture layer = square({0, 0, 0, 1});
    TestPicture behind(place, {0.5f, 0.5f, 0.5f, 1});
    // Clears one full row of the backdrop, to compare a shadow over something with a shadow over
    // nothing.
    for (int x = -6; x < 34; ++x) behind(x, 20) = {};
    const EffectSettings common = {
        {"distance", 6.0}, {"direction", 90.0}, {"opacity", 0.5}, {"color", Rgba{1, 0, 0, 1}}};
    const auto with = [&](const std::string& mode) {
        EffectSettings settings = common;
        settings.push_back({"blend_mode", mode});
        return run_effect("blended_shadow", settings, layer, {}, &behind);
    };
    // The tolerance is 0: a normal blend has to match the plain shadow exactly, even where the
    // backdrop is empty.
    expect_same(with(normal), run_effect("drop_shadow", common, layer), 0,
                "a normal blend is a plain shadow");
    // Both points are right of the layer and inside the shadow. Screening red onto grey gives 1
    // for red and 0.5 for green, and the opacity halves them to 0.5 and 0.25. In the cleared row
    // the red stays unblended, without any green.
    const Vec4 lit = with(screen).at(20, 18), free = with(screen).at(20, 20);
    EXPECT_NEAR(lit.y, 0.25, 0.001) << "half of the backdrop's grey";
    EXPECT_NEAR(lit.x, 0.5, 0.001);
    EXPECT_NEAR(free.y, 0, 0.001) << "nothing behind it";
}

TEST(InnerStyles, StayInTheLayer) {
    const std::string normal = "normal", over = "over", center = "center", overlay = "overlay";
    const TestPicture layer = square({0.25f, 0.25f, 0.25f, 0.5f});
    // Direction 180 moves the silhouette down by 3, which uncovers rows 14 to 16 to the inner
    // shadow. Size 0 keeps its edge sharp.
    const EffectSettings shadow = {{"distance", 3.0}, {"direction", 180.0},        {"size", 0.0},
                                   {"opacity", 1.0},  {"color", Rgba{1, 0, 0, 1}}, {"blend_mode", normal}};
    const auto run = [&](const EffectSettings& more) {
        EffectSettings settings = shadow;
        settings.insert(settings.end(), more.begin(), more.end());
        return run_effect("inner_shadow", settings, layer);
    };
    // Half of the light passes through the half-transparent silhouette.
    const TestPicture plain = run({});
    // The shadow is full here: red 1 times the layer's alpha 0.5.
    EXPECT_NEAR(plain.at(12, 15).x, 0.5, 0.001) << "below the upper edge";
    // The shadow has half strength here, so red is halfway between 0.5 and 1, which is 0.75, times
    // alpha 0.5.
    EXPECT_NEAR(plain.at(12, 20).x, 0.375, 0.001);
    EXPECT_FLOAT_EQ(plain.at(12, 15).w, 0.5);
    EXPECT_FLOAT_EQ(plain.at(12, 12).w, 0);
    // An opaque silhouette lets no light through, so row 20 keeps the layer's own 0.25.
    const TestPicture solid = run({{"silhouette_gain", 2.0}});
    EXPECT_NEAR(solid.at(12, 15).x, 0.5, 0.001);
    EXPECT_NEAR(solid.at(12, 20).x, 0.25, 0.001);
    // The spread extends the shadow by two rows, from 16 to 18.
    EXPECT_NEAR(run({{"silhouette_gain", 2.0}, {"spread", 2.0}}).at(12, 18).x, 0.5, 0.001)
        << "a larger shadow";
    // "over" is not held to the layer's own alpha: where the multiplied silhouette is full, the
    // result becomes opaque red.
    const Vec4 laid = run({{"silhouette_gain", 2.0}, {"composite", over}}).at(12, 15);
    EXPECT_NEAR(laid.w, 1, 0.001);
    EXPECT_NEAR(laid.x, 1, 0.001);
    EXPECT_NEAR(run({{"blend_mode", overlay}}).at(12, 15).y, 0, 0.001) << "twice the grey times none";

    const auto glow = [&](const std::string& source) {
        return run_effect("inner_glow",
                          {{"size", 6.0},
                           {"opacity", 1.0},
                           {"blend_mode", normal},
                           {"source", source},
                           {"color", Rgba{1, 0, 0, 1}}},
                          square({0, 0, 0, 1}));
    };
    const TestPicture edge = glow("edge"), middle = glow(center);
    // Column 8 is the outermost one and 13 is near the middle, so a glow from the edge must fade
    // between them.
    EXPECT_GT(edge.at(8, 18).x, edge.at(13, 18).x + 0.3);
    // The two sources complement each other: what one leaves dark, the other lights.
    EXPECT_NEAR(edge.at(8, 18).x + middle.at(8, 18).x, 1, 0.002);
}

TEST(Glow, TakesWhatIsBright) {
    const std::string alpha = "alpha_channel", none = "none", two = "a_and_b_colors", top = "on_top";
    // The picture is uniform and the radius is 0, so one texel is enough to check the amounts
    // without any blur.
    const TestPicture grey(place, {0.25f, 0.25f, 0.25f, 0.5f});  // straight: 0.5 in linear light
    const auto run = [&](EffectSettings settings) {
        settings.push_back({"glow_radius", 0.0});
        return run_effect("glow", settings, grey).at(10, 10);
    };
    // The threshold is given in sRGB and applied in linear light: 0.6 becomes about 0.32, so about
    // 0.27 of the range above it is left to glow.
    const double threshold = srgb_to_linear(0.6), part = (0.5 - threshold) / (1 - threshold);
    EXPECT_NEAR(run({{"composite_original", none}}).w, part * 0.5, 0.001);
    EXPECT_NEAR(run({}).x, 0.25 + part * 0.25, 0.001);
    EXPECT_NEAR(run({{"glow_threshold", 0.0}, {"glow_based_on", alpha}, {"composite_original", none}}).w,
                0.25, 0.001);
    // 0.9 is about 0.79 in linear light, above the grey's 0.5. Nothing glows and the picture keeps
    // its 0.25.
    EXPECT_NEAR(run({{"glow_threshold", 0.9}, {"composite_original", top}}).x, 0.25, 0.001);
    const Vec4 mixed = run({{"glow_threshold", 0.0},
                            {"glow_colors", two},
                            {"color_b", Rgba{0, 0, 0, 1}},
                            {"color_a", Rgba{1, 0, 0, 1}},
                            {"composite_original", none}});
    EXPECT_NEAR(mixed.x, 0.5 * 0.25, 0.001) << "half way from b to a, in what glows";
    EXPECT_FLOAT_EQ(mixed.y, 0);
}

TEST(BevelEmboss, LightsTheSlopes) {
    const std::string outer = "outer_bevel", emboss = "emboss", down = "down";
    const TestPicture layer = square({0.5f, 0.5f, 0.5f, 1});
    const auto run = [&](EffectSettings settings) {
        // The light comes from above, so the upper edge at row 14 is lit and the lower edge at row
        // 23 is in shade.
        settings.push_back({"light_direction", 0.0});
        settings.push_back({"size", 2.0});
        return run_effect("bevel_emboss", settings, layer);
    };
    const TestPicture inner = run({});
    EXPECT_GT(inner.at(12, 14).x, 0.6) << "the slope to the light";
    EXPECT_LT(inner.at(12, 23).x, 0.4);
    // With a size of 2 the slopes end well before the middle, where the grey has to stay as it
    // was.
    EXPECT_NEAR(inner.at(12, 18).x, 0.5, 0.01);
    EXPECT_FLOAT_EQ(inner.at(12, 13).w, 0);
    const TestPicture pressed = run({{"bevel_direction", down}});
    // Pressing the shape in swaps the lit and the shaded edge.
    EXPECT_LT(pressed.at(12, 14).x, 0.4);
    EXPECT_GT(pressed.at(12, 23).x, 0.6);

    const TestPicture around = run({{"style", outer}});
    // An outer bevel leaves all ten rows of the layer untouched and draws just outside them.
    for (int y = 14; y < 24; ++y) EXPECT_FLOAT_EQ(around.at(12, y).x, 0.5);
    EXPECT_GT(around.at(12, 13).x, 0.3);
    // Below the layer there is alpha but almost no red, so this is a dark shade and not simply
    // empty.
    EXPECT_GT(around.at(12, 24).w, 0.3);
    EXPECT_LT(around.at(12, 24).x, 0.01);
    const TestPicture soft = run({{"style", emboss}, {"soften", 6.0}}), hard = run({{"style", emboss}});
    // Softening spreads the relief out, so less of it remains directly beside the edge.
    EXPECT_LT(soft.at(12, 13).w, hard.at(12, 13).w);
}

}  // namespace
}  // namespace stage
