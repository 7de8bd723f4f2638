/*
 * Checks sums and scaling with a table that merely doubles each byte, so the expected numbers are
 * easy to follow.
 */
#include "editor_optics/accumulate.h"

#include <gmock/gmock.h>

#include <array>
#include <vector>

namespace app {
namespace {

using testing::ElementsAre;

TEST(Accumulate, AddsAndScalesWhatAllListsHaveRoomFor) {
    std::array<float, 256> to_linear;
    for (size_t i = 0; i < 256; ++i) to_linear[i] = float(i) * 2;
    const std::vector<uint8_t> pixels = {10, 20, 30, 255, 1, 2, 3, 0, 9, 9, 9, 9};
    // Seven colours hold two whole pixels, so the last stays 1. The first red is 1 + 30 * 2 = 61.
    std::vector<float> colours(7, 1), alphas(3, 1);
    optics_accumulate_band({pixels, colours, alphas, to_linear});
    EXPECT_THAT(colours, ElementsAre(61, 41, 21, 7, 5, 3, 1));
    EXPECT_THAT(alphas, ElementsAre(2, 1, 1));
    optics_scale_band({}, alphas, 0.25f);
    EXPECT_THAT(alphas, ElementsAre(0.5f, 0.25f, 0.25f));
}

}  // namespace
}  // namespace app
