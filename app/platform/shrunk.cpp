/*
 * Shrinks a picture by repeated halving, where each new pixel is the rounded mean of a 2 by 2
 * block. shrunk() decides how often, and halved() writes one step into new pixels and leaves its
 * input alone. No row depends on another, so they can be made in parallel.
 */
#include "platform/shrunk.h"

#include <cstring>

#include "base/parallel.h"

namespace app {

namespace {

uint32_t pixel_at(const uint8_t* row, size_t x) {
    uint32_t pixel;
    std::memcpy(&pixel, row + 4 * x, 4);
    return pixel;
}

// Adds up two channels of a pixel at a time, each with 16 bits.
PageBytes halved(const PageBytes& picture) {
    // An odd last column or row is dropped: 17 by 9 becomes 8 by 4.
    const uint32_t width = picture.width / 2, height = picture.height / 2;
    const std::shared_ptr<uint8_t[]> pixels(new uint8_t[size_t(width) * height * 4]);
    stage::parallel_ranges(height, 64, [&](size_t begin, size_t end) {
        constexpr uint32_t pair = 0x00ff00ff, half = 0x00020002;
        for (size_t y = begin; y < end; y++) {
            const uint8_t* above = picture.pixels.get() + 2 * y * picture.width * 4;
            const uint8_t* below = above + size_t(picture.width) * 4;
            uint8_t* to = pixels.get() + y * width * 4;
            for (size_t x = 0; x < width; x++) {
                const uint32_t a = pixel_at(above, 2 * x), b = pixel_at(above, 2 * x + 1);
                const uint32_t c = pixel_at(below, 2 * x), d = pixel_at(below, 2 * x + 1);
                // A channel's sum is at most 4 * 255 + 2 = 1022, so it can't carry into its
                // neighbour. The added 2 makes the division by 4 round to the nearest.
                const uint32_t even = (a & pair) + (b & pair) + (c & pair) + (d & pair) + half;
                const uint32_t odd =
                    (a >> 8 & pair) + (b >> 8 & pair) + (c >> 8 & pair) + (d >> 8 & pair) + half;
                // The mask drops the two low bits of the upper channel, which the shift moves into
                // the lower one.
                const uint32_t pixel = (even >> 2 & pair) | (odd >> 2 & pair) << 8;
                std::memcpy(to + 4 * x, &pixel, 4);
            }
        }
    });
    return {.pixels = {pixels, pixels.get()}, .width = width, .height = height};
}

}  // namespace

PageBytes shrunk(PageBytes picture, double width, double height) {
    // Sizes of 0 would also keep the loop below running for ever.
    if (width < 1 || height < 1) return picture;  // has no place yet
    while (picture.width >= 2 * width && picture.height >= 2 * height) picture = halved(picture);
    return picture;
}

}  // namespace app
