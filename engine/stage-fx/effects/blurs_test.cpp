// Tests single blurs on small pictures.
#include <cmath>
#include <numeric>

#include "stage-fx/test_pictures.h"

namespace stage {
namespace {

// Starts away from the origin, so mixing up picture and texel coordinates shows. Columns run from
// -6 to 33 and rows from 4 to 33.
constexpr PixelRect place = {-6, 4, 40, 30};

// A single opaque white texel in an empty picture. Its alpha is 1, so the blurred alphas are the
// kernel's weights themselves.
TestPicture spot_at(int x, int y) {
    TestPicture spot(place);
    spot(x, y) = {1, 1, 1, 1};
    return spot;
}

TEST(BoxBlur, RepeatsABox) {
    const std::string horizontal = "horizontal";
    const auto blurred = [&](double radius, double iterations) {
        return run_effect("box_blur",
                          {{"blur_radius", radius}, {"iterations", iterations}, {"dimensions", horizontal}},
                          spot_at(14, 18));
    };
    const auto row = [](const TestPicture& picture, int from, int to) {
        std::vector<float> alphas;
        for (int x = from; x <= to; ++x) alphas.push_back(picture.at(x, 18).w);
        return alphas;
    };
    const auto expect_row = [](const std::vector<float>& found, const std::vector<float>& wanted) {
        ASSERT_EQ(found.size(), wanted.size());
        for (size_t i = 0; i < found.size(); ++i) EXPECT_NEAR(found[i], wanted[i], 2e-4) << i;
    };
    expect_row(row(blurred(1, 1), 12, 16), {0, 1 / 3.f, 1 / 3.f, 1 / 3.f, 0});
    // Radius 1.5 counts the outermost texels by half: 0.5, 1, 1, 1, 0.5, divided by their sum of
    // 4.
    expect_row(row(blurred(1.5, 1), 12, 16), {1 / 8.f, 1 / 4.f, 1 / 4.f, 1 / 4.f, 1 / 8.f});
    // Two rounds of 1, 1, 1 make 1, 2, 3, 2, 1, divided by 9.
    expect_row(row(blurred(1, 2), 12, 16), {1 / 9.f, 2 / 9.f, 3 / 9.f, 2 / 9.f, 1 / 9.f});

    // The result is slightly softer when computed on a reduced grid.
    const std::vector<float> wide = row(blurred(60, 1), -50, 78);
    // The row starts at -50, so index 64 is column 14, the spot. A radius of 60 covers 2 * 60 + 1
    // = 121 texels, all within the row.
    EXPECT_NEAR(wide[64], 1 / 121.f, 1e-3);
    EXPECT_NEAR(std::accumulate(wide.begin(), wide.end(), 0.f), 1, 0.01);

    // If edges are repeated, not even a blur that reads this far makes the picture larger.
    const PassContext widest =
        record_on_paper("box_blur", {{"blur_radius", 3000.0}, {"iterations", 50.0}, {"repeat_edge", true}},
                        {0, 0, 1920, 1080});
    for (const RecordedPass& pass : widest.passes) EXPECT_LE(pass.target.width, 1920u);
}

TEST(CrossBlur, AddsTwoPictures) {
    const std::string add = "add", screen = "screen";
    const TestPicture even(place, {0.25f, 0.125f, 0.5f, 0.5f});
    // Colours add up, 0.25 + 0.25 = 0.5, but alpha follows 0.5 + 0.5 - 0.5 * 0.5 = 0.75 in both
    // modes.
    expect_same(run_effect("cross_blur", {{"transfer_mode", add}}, even),
                TestPicture(place, {0.5f, 0.25f, 1, 0.75f}), 0, "add");
    expect_same(run_effect("cross_blur", {{"transfer_mode", screen}}, even),
                TestPicture(place, {0.4375f, 0.234375f, 0.75f, 0.75f}), 0, "screen");
    const TestPicture cross =
        run_effect("cross_blur", {{"radius_x", 9.0}, {"radius_y", 9.0}}, spot_at(14, 18));
    EXPECT_GT(cross.at(17, 18).w, 0.02);
    EXPECT_GT(cross.at(14, 21).w, 0.02);
    // The diagonal stays at exactly 0, because neither blur reads the other's result.
    EXPECT_FLOAT_EQ(cross.at(17, 21).w, 0);
}

TEST(ChannelBlur, BlursEqualChannelsOnce) {
    const auto blurs = [](const EffectSettings& settings) {
        // A blur along both axes takes two convolve passes, so the count is halved at the end.
        size_t count = 0;
        for (const RecordedPass& pass : record_on_paper("channel_blur", settings, place).passes)
            count += pass.draws[0].spec.entry == "convolve";
        return count / 2;
    };
    // Red and green share one blur, blue needs a second, and alpha stays sharp.
    EXPECT_EQ(blurs({{"red_blurriness", 5.0}, {"green_blurriness", 5.0}, {"blue_blurriness", 3.0}}), 2u);
    EXPECT_EQ(blurs({{"red_blurriness", 5.0}}), 1u);

    TestPicture halves(place, {0.5f, 0.5f, 0.5f, 1});
    for (int y = 4; y < 34; ++y)
        for (int x = 14; x < 34; ++x) halves(x, y) = {0, 0, 0, 1};
    const TestPicture red = run_effect("channel_blur", {{"red_blurriness", 9.0}}, halves);
    // Column 15 is black in the input, so red there has come across the edge at 14. Green and
    // alpha must not change.
    EXPECT_GT(red.at(15, 18).x, 0.05);
    EXPECT_FLOAT_EQ(red.at(15, 18).y, 0);
    EXPECT_FLOAT_EQ(red.at(15, 18).w, 1);
}

TEST(DirectionalBlur, SpreadsEvenlyAlongALine) {
    for (double length : {10.0, 40.0}) {  // one pass, and several
        const TestPicture line =
            run_effect("directional_blur", {{"blur_length", length}, {"direction", 90.0}}, spot_at(14, 18));
        const int reach = int(length / 2);
        for (int x : {14 - reach + 1, 14, 14 + reach - 1})
            EXPECT_NEAR(line.at(x, 18).w, 1 / (length + 1), 0.003) << length << " " << x;
        EXPECT_FLOAT_EQ(line.at(14 + reach + 2, 18).w, 0);
        // The cosine of 90 degrees isn't exactly 0 in floating point, so the next row gets a
        // tolerance.
        EXPECT_NEAR(line.at(14, 19).w, 0, 1e-4);
    }
}

TEST(BilateralBlur, KeepsEdges) {
    for (double radius : {4.0, 4.5}) {
        TestPicture picture(place);
        for (int y = 4; y < 34; ++y)
            for (int x = -6; x < 34; ++x) {
                // The noise of 0.02 lies below the threshold of 0.1 and the step of 0.6 above it.
                // So the noise averages to 0.21 and 0.81, while the step stays sharp.
                const float grey = (x < 14 ? 0.2f : 0.8f) + (x + y) % 2 * 0.02f;
                picture(x, y) = {grey, grey, grey, 1};
            }
        const TestPicture smooth =
            run_effect("bilateral_blur", {{"radius", radius}, {"threshold", 0.1}}, picture);
        EXPECT_NEAR(smooth.at(5, 10).x, 0.21, 0.003);
        EXPECT_NEAR(smooth.at(6, 10).x, 0.21, 0.003);
        EXPECT_NEAR(smooth.at(13, 10).x, 0.21, 0.005);
        EXPECT_NEAR(smooth.at(14, 10).x, 0.81, 0.005);
    }
}

TEST(BackdropBlur, ShowsWhatLiesBehindTheLayer) {
    const std::string under = "under", layer = "layer", mirror = "mirror";
    const TestPicture pane(place, {0.25f, 0, 0, 0.25f});
    // Bright around the layer, dark behind it.
    const PixelRect around = {-40, -30, 110, 100};
    TestPicture behind(around, {1, 1, 1, 1});
    for (int y = 4; y < 34; ++y)
        for (int x = -6; x < 34; ++x) behind(x, y) = {0, 0.5f, 0, 1};
    const auto run = [&](const EffectSettings& settings, const EffectContext& context = {}) {
        return run_effect("backdrop_blur", settings, pane, context, &behind);
    };
    // Half the tint mixes the pane's red of 0.25 with the backdrop, 0.5 green at alpha 0.25: 0.125
    // red and 0.0625 green.
    expect_same(run({{"blurriness", 0.0}, {"tint", 0.5}}), TestPicture(place, {0.125f, 0.0625f, 0, 0.25f}),
                0.001f, "tint");
    // The gain lifts the alpha of 0.25 to 1, so the backdrop fills what the pane leaves: 0.75 *
    // 0.5 = 0.375 green.
    expect_same(run({{"blurriness", 0.0}, {"composite", under}, {"silhouette_gain", 4.0}}),
                TestPicture(place, {0.25f, 0.375f, 0, 1}), 0.001f, "under");

    EXPECT_GT(run({}).at(-6, 18).x, 0.05) << "the surroundings shine in";
    const EffectSettings inside = {{"region", layer}, {"edge", mirror}};
    const TestPicture even(place, {0, 0.125f, 0, 0.25f});
    expect_same(run(inside), even, 0.001f, "but not into the layer alone");
    const PixelRect part = {0, 10, 8, 8};
    expect_same(run(inside, {.region = part}), TestPicture(part, {0, 0.125f, 0, 0.25f}), 0.001f,
                "nor a part");

    const auto asked = [&](const EffectSettings& settings, const EffectContext& context) {
        return *plan_on_paper("backdrop_blur", settings, place, context)->backdrop;
    };
    // Without a region setting the blur reads 20 to each side: -6 - 20 = -26 and 40 + 40 = 80.
    EXPECT_EQ(asked({}, {}), (PixelRect{-26, -16, 80, 70}));
    EXPECT_EQ(asked({}, {.region = part}), (PixelRect{-20, -10, 48, 48}));
    // Confined to the layer, it asks for the whole layer even to draw a part.
    EXPECT_EQ(asked(inside, {.region = part}), place);
}

}  // namespace
}  // namespace stage
