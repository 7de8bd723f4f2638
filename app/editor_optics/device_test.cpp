/*
 * Sends the same picture through the processor and through the card and compares the bytes, once
 * for each effect. A last part checks on the card alone that two pictures are averaged as light.
 * Without a GPU the test is skipped.
 */
#include "editor_optics/device.h"

#include <gtest/gtest.h>

#include <cmath>

#include "editor_optics/finish.h"

namespace app {
namespace {

using namespace stage;

constexpr FrameSize size = {96, 54};

// Draws a bright square on a gradient.
std::vector<uint8_t> picture() {
    std::vector<uint8_t> pixels(size_t(size.width) * size.height * 4, 255);
    for (uint32_t y = 0; y < size.height; ++y)
        for (uint32_t x = 0; x < size.width; ++x) {
            // The square covers x 48 to 59 and y 24 to 35. The gradient reaches at most 95 + 40 =
            // 135, so it doesn't wrap.
            const bool spot = x / 12 == 4 && y / 12 == 2;
            for (uint32_t c = 0; c < 3; ++c)
                pixels[(size_t(y) * size.width + x) * 4 + c] = spot ? 255 : uint8_t(x + 20 * c);
        }
    return pixels;
}

// Returns the mean difference between card and processor, in steps of a byte.
double difference(OpticsDevice& device, const OpticsSpec& optics) {
    // Both copies are made before the processor changes its own. The shared seed 5 makes the grain
    // comparable.
    std::vector<uint8_t> here = picture(), there = here;
    apply_optics_single_frame(size, here.data(), optics, 5);
    OpticsDevice::Sum sum;
    EXPECT_TRUE(device.add(sum, size, there.data()));
    EXPECT_TRUE(device.finish(sum, size, there.data(), resolve_optics_params(optics, 5)));
    double all = 0;
    // The opaque alpha bytes count too, so the mean is over all four channels.
    for (size_t i = 0; i < here.size(); ++i) all += std::abs(here[i] - there[i]);
    return all / double(here.size());
}

TEST(OpticsDevice, LooksLikeTheProcessor) {
    const auto gpu = create_stage_gpu();
    if (!gpu) GTEST_SKIP() << fmt_gpu_error(gpu.error());
    OpticsDevice device(*gpu);
    EXPECT_LT(difference(device, {.dither = true}), 0.5);
    EXPECT_LT(difference(device, {.bloom = 0.5F}), 3);
    EXPECT_LT(difference(device, {.lens_distortion = 0.3F, .chromatic_aberration = 0.5F}), 3);
    EXPECT_LT(difference(device, {.grain = 0.5F}), 4);

    OpticsDevice::Sum sum;
    std::vector<uint8_t> dark(picture().size(), 0), light(dark.size(), 255);
    EXPECT_TRUE(device.add(sum, size, dark.data()));
    EXPECT_TRUE(device.add(sum, size, light.data()));
    EXPECT_TRUE(device.finish(sum, size, dark.data(), {}));
    // Half of the full light is 188 as an sRGB byte, whereas a mean of the bytes would be 128.
    EXPECT_NEAR(dark[0], 188, 1);
}

}  // namespace
}  // namespace app
