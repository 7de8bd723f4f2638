// Compares colour adjustments with their formulas.
#include <cmath>

#include "stage-fx/test_pictures.h"

namespace stage {
namespace {

// Applies an effect to one straight colour at half opacity.
Vec4 adjusted(std::string_view kind, const EffectSettings& settings, Vec4 color) {
    // The layer holds premultiplied values, so the colour is halved along with its alpha and
    // doubled again after the effect. An effect that forgot to divide by alpha would adjust the
    // wrong colour and fail.
    const TestPicture layer({0, 0, 2, 2}, {color.x / 2, color.y / 2, color.z / 2, 0.5f});
    const Vec4 c = run_effect(kind, settings, layer).at(1, 1);
    EXPECT_FLOAT_EQ(c.w, 0.5f);
    return {c.x * 2, c.y * 2, c.z * 2, 1};
}

// The tolerance grows with the expected value, from 0.002 at black to 0.004 at 1.
void expect_color(const Vec4& found, double r, double g, double b, const std::string& what) {
    EXPECT_NEAR(found.x, r, 0.002 + r * 0.002) << what;
    EXPECT_NEAR(found.y, g, 0.002 + g * 0.002) << what;
    EXPECT_NEAR(found.z, b, 0.002 + b * 0.002) << what;
}

// The expected values are worked out on sRGB-encoded numbers and then converted to linear light,
// because the pivot of the contrast is the encoded 0.5.
TEST(BrightnessContrast, TurnsAroundTheMiddleThatPeopleSee) {
    const double middle = srgb_to_linear(0.5);
    const auto run = [](double brightness, double contrast, double grey) {
        return adjusted("brightness_contrast", {{"brightness", brightness}, {"contrast", contrast}},
                        {float(grey), float(grey), float(grey), 1})
            .x;
    };
    EXPECT_NEAR(run(0.25, 0, 0), srgb_to_linear(0.25), 0.001);
    EXPECT_NEAR(run(0.25, 0, 1), 1, 0.001);
    EXPECT_NEAR(run(0, 0.5, middle), middle, 0.001);
    // Encoded 0.6 is 0.1 above the middle. The distance is divided by 0.505, so the result is
    // about 0.698.
    EXPECT_NEAR(run(0, 0.5, srgb_to_linear(0.6)), srgb_to_linear(0.5 + 0.1 / 0.505), 0.001);
    // At contrast -1 every distance from the middle shrinks to nothing, so even the added
    // brightness must not show.
    EXPECT_NEAR(run(0.3, -1, 0.9), middle, 0.001);
    // Beyond white the curve continues in linear light with the slope it has at white. There,
    // encoded 1 becomes 0.75, and the slope is the contrast factor 0.5 times the ratio of the sRGB
    // curve's derivatives at 0.75 and 1. An input of 2 is one unit past white, so the slope is
    // added once, for about 0.865 in all.
    const double slope = 0.5 * std::pow((0.75 + 0.055) / 1.055, 1.4);
    EXPECT_NEAR(run(0, -0.5, 2), srgb_to_linear(0.75) + slope, 0.002) << "beyond white it goes on";
}

TEST(ImageAdjust, FollowsItsCurves) {
    const std::string gamma = "gamma";
    // Colours are adjusted on a plain power curve, which is how "gamma" pictures store them.
    const auto stored = [](double value) { return std::pow(value, 1 / 2.2); };
    // Callers give brightness in the space of the adjustment. It is encoded here, and results come
    // back encoded too.
    const auto run = [&](std::string_view name, double amount, double r, double g, double b) {
        return adjusted("image_adjust", {{name, amount}, {"space", gamma}},
                        {float(stored(r)), float(stored(g)), float(stored(b)), 1});
    };
    const auto grey = [&](std::string_view name, double amount, double value) {
        return run(name, amount, value, value, value);
    };
    // The inverse of lightness = 116 * cube root - 16. For example, lightness 50 is a brightness
    // of about 0.184.
    const auto of_lightness = [](double lightness) { return std::pow((lightness + 16) / 116, 3); };
    const auto expect_grey = [&](const Vec4& found, double value, const std::string& what) {
        expect_color(found, stored(value), stored(value), stored(value), what);
    };

    // 90.774784 is the gain minus 1, which scales the bend. The brightness 0.01 becomes about
    // 0.48. In the step down, the gain is below 1, which turns the sign in the divisor.
    expect_grey(grey("exposure", 1, 0.01), 91.774784 * 0.01 / (1 + 0.99751973 * 90.774784 * 0.01),
                "brighter");
    expect_grey(grey("exposure", -1, 0.5), 0.0105634 * 0.5 / (1 - 0.92958447 * 0.9894366 * 0.5), "darker");
    // Each start is a knot of the curves, where interpolation returns the measured value itself.
    // The last row is half strength, so it ends halfway: 34.2012 lies between 30.3552 and 38.0472.
    const struct {
        std::string_view name;
        double amount, from, to;
    } tones[] = {{"contrast", 1, 30.3552, 22.6637},   {"contrast", -1, 74.5832, 68.6723},
                 {"highlights", 1, 74.5832, 85.3075}, {"highlights", -1, 87.7499, 70.1637},
                 {"shadows", 1, 30.3552, 38.0472},    {"shadows", -1, 11.6026, 6.3526},
                 {"shadows", 0.5, 30.3552, 34.2012}};
    for (const auto& [name, amount, from, to] : tones)
        expect_grey(grey(name, amount, of_lightness(from)), of_lightness(to), std::string(name));

    const double y = 0.2126729 * 0.6 + 0.7151522 * 0.3 + 0.072175 * 0.2;
    expect_grey(run("saturation", -1, 0.6, 0.3, 0.2), y, "no colour left");
    // Here about 2.28, so the factor 1.5 used below is not cut off by a channel reaching 0. The
    // assertion guards that assumption.
    const double most = y / (y - 0.2);  // where blue reaches 0
    ASSERT_GT(most, 1.5);
    const auto further = [&](double value) { return stored(y + (value - y) * 1.5); };
    expect_color(run("saturation", 0.5, 0.6, 0.3, 0.2), further(0.6), further(0.3), further(0.2),
                 "more colour");
    // Blue would reach 0 at a factor of about 1.14, and the colour must stop there instead of
    // going negative.
    EXPECT_NEAR(run("saturation", 1, 0.9, 0.3, 0.05).z, 0, 0.01) << "as far as the first channel that ends";

    // Only the direction is checked here, not exact values.
    const Vec4 warm = grey("temperature", 0.5, of_lightness(50)), pink = grey("tint", 0.5, of_lightness(50));
    EXPECT_GT(warm.x, warm.z + 0.1);
    EXPECT_GT(pink.x, pink.y + 0.1);

    // Linear light is first converted to what is seen.
    const double seen = std::pow(linear_to_srgb(0.2), 2.2);
    // The same full step up as above, in the space of the adjustment: about 0.203 becomes 0.961
    // before it is converted back to linear light.
    const double bright = 91.774784 * seen / (1 + 0.99751973 * 90.774784 * seen);
    const double back = srgb_to_linear(std::pow(bright, 1 / 2.2));
    expect_color(adjusted("image_adjust", {{"exposure", 1.0}}, {0.2f, 0.2f, 0.2f, 1}), back, back, back,
                 "linear");
}

}  // namespace
}  // namespace stage
