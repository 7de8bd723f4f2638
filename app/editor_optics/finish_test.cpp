/*
 * Tests finishing on the processor, as no device is passed. Most tests build a small opaque
 * picture, finish a copy of it and look at single pixels or at the largest difference between
 * bytes. The last one covers how settings are read from JSON and limited.
 */
#include "editor_optics/finish.h"

#include <gmock/gmock.h>

#include <cmath>

#include "base/simd.h"

namespace app {
namespace {

using namespace stage;
using testing::Each;

constexpr FrameSize size = {61, 37};  // not a multiple of the vector size

using Pixels = std::vector<uint8_t>;
Pixels picture(uint8_t ground) {
    Pixels pixels(size_t(size.width) * size.height * 4, ground);
    // Every fourth byte is alpha and stays 255, because finishing expects opaque pictures.
    for (size_t i = 3; i < pixels.size(); i += 4) pixels[i] = 255;
    return pixels;
}
// Takes the pixels by value, so the caller's picture stays as it was for comparison.
Pixels finished(Pixels pixels, const OpticsSpec& optics, uint32_t seed = 1) {
    apply_optics_single_frame(size, pixels.data(), optics, seed);
    return pixels;
}
uint8_t* pixel(Pixels& pixels, uint32_t x, uint32_t y) {
    return &pixels[(size_t(y) * size.width + x) * 4];
}
// Returns the largest difference between two bytes.
int difference(const Pixels& a, const Pixels& b) {
    int most = 0;
    for (size_t i = 0; i < a.size(); ++i) most = std::max(most, std::abs(a[i] - b[i]));
    return most;
}

TEST(Optics, LeavesAloneWhatNobodyAskedFor) {
    Pixels all = picture(0);
    for (size_t i = 0; i < all.size(); ++i)
        if (i % 4 != 3) all[i] = uint8_t(i * 7);
    // Several samples with a closed shutter ask for no finishing, so the bytes must match exactly.
    const OpticsSpec nothing = {.shutter_samples = 6, .shutter_angle = 0};
    EXPECT_EQ(finished(all, nothing), all);
    EXPECT_LE(difference(finished(all, {.dither = true}), all), 1);
    // Dither may move other values by one step, but black must stay black.
    EXPECT_EQ(finished(picture(0), {.dither = true}), picture(0));
}

TEST(Optics, AveragesLight) {
    SubframeAccumulator sums(size);
    sums.push(picture(0).data());
    sums.push(picture(255).data());
    // The ground of 9 shows whether finish really writes its result.
    Pixels mean = picture(9);
    sums.finish(mean.data(), {.shutter_samples = 2}, 1);
    EXPECT_NEAR(mean[0], 188, 1);  // half the light, not half the byte value
    EXPECT_EQ(mean[3], 255);
}

TEST(Optics, BrightPartsGlow) {
    Pixels spot = picture(0);
    // The square ends at x 33. The glow is measured 5 pixels beyond it and again 17 pixels beyond,
    // where it must be weaker.
    for (uint32_t y = 14; y < 22; ++y)
        for (uint32_t x = 26; x < 34; ++x) std::fill_n(pixel(spot, x, y), 3, uint8_t(255));
    Pixels glowing = finished(spot, {.bloom = 1});
    EXPECT_GT(*pixel(glowing, 38, 18), 20);
    EXPECT_GT(*pixel(glowing, 38, 18), *pixel(glowing, 50, 18));
    EXPECT_LE(difference(finished(picture(120), {.bloom = 1}), picture(120)), 1);  // too dark to glow
}

TEST(Optics, LensBendsAndPartsColours) {
    // The line lies far right of the centre at x 30, where the bend is easy to see.
    Pixels line = picture(0);
    for (uint32_t y = 0; y < size.height; ++y) std::fill_n(pixel(line, 55, y), 3, uint8_t(255));
    Pixels bent = finished(line, {.lens_distortion = 0.5F});
    const auto line_at = [&](uint32_t y) {
        uint32_t brightest = 0;
        for (uint32_t x = 0; x < size.width; ++x)
            if (*pixel(bent, x, y) > *pixel(bent, brightest, y)) brightest = x;
        return brightest;
    };
    // Row 18 is the middle and row 1 lies near the edge. The bend grows with the distance from the
    // centre, so the straight line becomes a bow that reaches farthest right in the middle.
    EXPECT_GT(line_at(18), line_at(1));
    Pixels parted = finished(line, {.chromatic_aberration = 1});
    uint8_t* at = nullptr;
    // Stops at the first pixel where blue and red differ. If there is none, the last pixel remains
    // and the check below fails.
    for (uint32_t x = 50; x < size.width; ++x)
        if (at = pixel(parted, x, 1); at[0] != at[2]) break;
    EXPECT_NE(at[0], at[2]);
    // An even picture must stay even to its edges, which shows that no colour comes from outside
    // it.
    EXPECT_LE(difference(finished(picture(200), {.lens_distortion = -0.5F}), picture(200)), 1);
}

TEST(Optics, GrainFollowsTheFrame) {
    const OpticsSpec grain = {.grain = 1};
    const Pixels grey = picture(128);
    // The same seed must repeat the same grain, and another seed must change it visibly.
    EXPECT_EQ(finished(grey, grain, 7), finished(grey, grain, 7));
    EXPECT_GT(difference(finished(grey, grain, 7), finished(grey, grain, 8)), 5);
    EXPECT_LE(difference(finished(grey, grain), grey), 30);
}

TEST(Optics, IsTheSameOnEveryProcessor) {
    Pixels all = picture(0);
    for (size_t i = 0; i < all.size(); ++i)
        if (i % 4 != 3) all[i] = uint8_t(i * 13);
    const OpticsSpec optics = {.bloom = 1, .lens_distortion = 0.3F, .chromatic_aberration = 1, .grain = 0.5F};
    const Pixels best = finished(all, optics);
    // The limit holds beyond this test, so it is raised again at the end. One step of difference
    // is allowed for rounding.
    limit_simd_level(SimdLevel::Basic);
    EXPECT_LE(difference(finished(all, optics), best), 1);
    limit_simd_level(SimdLevel::Avx512);
}

TEST(Optics, ReadsRecordsAndArrays) {
    const auto read = [](std::string_view text) {
        const auto tree = scan_json(text);
        JsonReader in{*tree, JsonDialect::Command};
        OpticsSpec optics;
        return json_form<OpticsSpec>.read(json_form<OpticsSpec>, in, 0, &optics) ? std::optional(optics)
                                                                                 : std::nullopt;
    };
    EXPECT_EQ(read("{}"), OpticsSpec());
    // An array gives the values in order, without names: samples, angle, bloom.
    EXPECT_EQ(read("[4,90,0.5]"), (OpticsSpec{.shutter_samples = 4, .shutter_angle = 90, .bloom = 0.5F}));
    // Reading refuses 300 samples, while a value of 40 set in code is cut to 16 when it is used.
    EXPECT_EQ(read(R"({"shutter_samples":300})"), std::nullopt);
    EXPECT_EQ(optics_activity({.shutter_samples = 40}).samples, 16U);
}

}  // namespace
}  // namespace app
