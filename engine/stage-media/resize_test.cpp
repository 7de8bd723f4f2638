#include "stage-media/resize.h"

#include <gmock/gmock.h>

#include <vector>

namespace stage {
namespace {

using Bytes = std::vector<uint8_t>;

// The values are grey levels, or the alphas of white pixels.
Bytes resize(const Bytes& values, FrameSize size, FrameSize wanted, bool alpha = false) {
    Bytes from, to(wanted.width * wanted.height * 4), found;
    for (uint8_t value : values) {
        const uint8_t color = alpha ? value ? 255 : 0 : value;
        for (uint8_t channel : {color, color, color, alpha ? value : uint8_t(255)}) from.push_back(channel);
    }
    resize_picture(from.data(), size, to.data(), wanted, alpha);
    for (size_t i = 0; i < to.size(); i += 4) found.push_back(to[i + (alpha ? 3 : 0)]);
    if (alpha) {
        for (size_t i = 0; i < to.size(); i += 4) EXPECT_EQ(to[i], to[i + 3] ? 255 : 0) << i;
    }
    return found;
}

TEST(Resize, WeighsWithATriangle) {
    const struct {
        Bytes values;
        FrameSize size, wanted;
        Bytes result;
    } cases[] = {
        // Each pixel of the result combines four of the source. Away from the edges, their weights are 1, 3,
        // 3 and 1 eighths.
        {{0, 0, 240, 240}, {4, 1}, {2, 1}, {34, 206}}, {{0, 0, 240, 240}, {1, 4}, {1, 2}, {34, 206}},
        {{0, 240}, {2, 1}, {4, 1}, {0, 60, 180, 240}}, {{10, 20, 30, 40}, {2, 2}, {1, 1}, {25}},
        {{7}, {1, 1}, {3, 2}, {7, 7, 7, 7, 7, 7}},
    };
    for (const auto& [values, size, wanted, result] : cases)
        EXPECT_EQ(resize(values, size, wanted), result) << debug_frame_size(wanted);
}

TEST(Resize, ClearPixelsLendNoColor) {
    EXPECT_EQ(resize({0, 240}, {2, 1}, {4, 1}, true), (Bytes{0, 60, 180, 240}));
}

}  // namespace
}  // namespace stage
