/*
 * Checks shrunk() on a striped picture made in memory: the mean of each channel after two
 * halvings, and where the halving stops.
 */
#include "platform/shrunk.h"

#include <gtest/gtest.h>

#include <vector>

namespace app {
namespace {

// Upright lines, one pixel wide, with a different value in each channel.
PageBytes lines(uint32_t width, uint32_t height) {
    auto bytes = std::make_shared<std::vector<uint8_t>>();
    for (uint32_t i = 0; i < width * height; i++) {
        const bool line = i % width % 4 == 0;
        bytes->insert(bytes->end(), {uint8_t(line ? 255 : 55), uint8_t(line ? 200 : 0), 7, 255});
    }
    return {.pixels = {bytes, bytes->data()}, .width = width, .height = height};
}

TEST(Shrunk, ThinLinesOfLargePicturesBecomeFaintInsteadOfBreaking) {
    const PageBytes small = shrunk(lines(17, 9), 4, 2);
    ASSERT_EQ(std::pair(small.width, small.height), std::pair(4u, 2u));
    for (uint32_t i = 0; i < 8; i++) {
        const uint8_t* pixel = small.pixels.get() + 4 * i;
        // In the first channel, the first halving gives (2 * 255 + 2 * 55 + 2) / 4 = 155 beside
        // 55, and the second (2 * 155 + 2 * 55 + 2) / 4 = 105.
        EXPECT_EQ(std::vector(pixel, pixel + 4), (std::vector<uint8_t>{105, 50, 7, 255}));
    }
}

// Both sides must allow a halving: 16 by 8 stays for a place of 9 by 4, because 8 wouldn't cover
// 9, and for 3 by 8 because of the height.
TEST(Shrunk, PicturesStillCoverTheirPlace) {
    for (const auto& [width, height, expected] :
         {std::tuple(9., 4., 16u), {8., 4., 8u}, {5., 4., 8u}, {3., 8., 16u}, {0., 0., 16u}})
        EXPECT_EQ(shrunk(lines(16, 8), width, height).width, expected) << width;
}

}  // namespace
}  // namespace app
