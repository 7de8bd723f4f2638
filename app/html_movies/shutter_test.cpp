/*
 * Checks the matting and the averaging with pictures of a few pixels. draw takes the place of the
 * page: it answers each request from a list and checks that the numbers rise without gaps.
 * Captures are given as blue, green, red, and results as red, green, blue, so {10, 20, 30} comes
 * out as {30, 20, 10}.
 */
#include "html_movies/shutter.h"

#include <gmock/gmock.h>

#include <cstring>

namespace app {
namespace {

using testing::ElementsAre;
using Pixel = std::array<uint8_t, 4>;

CapturePtr capture(const std::vector<Pixel>& pixels) {
    auto made = std::make_shared<CapturedPixels>(CapturedPixels::create(pixels.size() * 4).value());
    std::memcpy(made->data(), pixels.data(), made->size());
    return made;
}

std::vector<Pixel> pixels_of(const MattedFrame& frame) {
    std::vector<Pixel> pixels(frame.size / 4);
    std::memcpy(pixels.data(), frame.pixels.get(), frame.size);
    return pixels;
}

// Draws one frame from pictures that must be requested in order.
stage::Result<std::vector<Pixel>, std::string> draw(size_t samples, std::vector<std::vector<Pixel>> pictures,
                                                    uint32_t frame = 0, size_t pixels = 1) {
    ShutterAccumulator shutter(samples, pixels);
    uint32_t next = uint32_t(2 * frame * samples);
    const auto wait = [&](uint32_t seq) -> HtmlResult<CapturePtr> {
        EXPECT_EQ(seq, next++);
        // The list repeats if it is shorter than the number of requests, so a single picture can
        // serve for all samples.
        return capture(pictures[(seq - 2 * frame * samples) % pictures.size()]);
    };
    const auto done = render_shutter_frame(shutter, wait, frame);
    if (!done) return stage::fail(done.error());
    return pixels_of(*done);
}

constexpr Pixel black = {0, 0, 0, 255}, white = {255, 255, 255, 255}, clear = {0, 0, 0, 0};

TEST(Shutter, APictureOverNothingGivesBothOfItsPair) {
    // In the last pixel the colour 2 exceeds its alpha of 1. Over white it is limited to 255, and
    // without premultiplication it also ends at 255.
    const std::vector<uint8_t> clear = {10, 20, 30, 255, 64, 0, 32, 128, 0, 0, 0, 0, 2, 1, 0, 1};
    std::vector<uint8_t> white(clear.size());
    lay_over_white(clear, white.data());
    const MattedFrame frame = matte_from_black_white_pair(clear, white);
    EXPECT_THAT(pixels_of(frame), ElementsAre(Pixel{30, 20, 10, 255}, Pixel{64, 0, 128, 128},
                                              Pixel{0, 0, 0, 0}, Pixel{0, 255, 255, 1}));
}

TEST(Shutter, WhatDiffersOverBlackAndWhiteShowsThrough) {
    // The two cases with 9 show the rounding: a total difference of 1 leaves the pixel opaque,
    // while 2 lowers alpha to 254.
    const struct {
        Pixel black, white, out;
    } cases[] = {
        {{10, 20, 30, 255}, {10, 20, 30, 255}, {30, 20, 10, 255}},
        {black, white, clear},
        {{64, 64, 64, 255}, {191, 191, 191, 255}, {128, 128, 128, 128}},
        {{9, 9, 9, 255}, {10, 9, 9, 255}, {9, 9, 9, 255}},
        {{9, 9, 9, 255}, {11, 9, 9, 255}, {9, 9, 9, 254}},
        {black, {254, 255, 255, 255}, clear},
        {{200, 0, 0, 255}, {255, 200, 200, 255}, {0, 0, 255, 103}},  // beyond the possible range
    };
    for (const auto& c : cases) EXPECT_EQ(draw(1, {{c.black}, {c.white}}).value(), std::vector{c.out});
}

TEST(Shutter, SamplesAreAveragedInLinearLight) {
    const Pixel red = {0, 0, 255, 255}, faint_black = {1, 1, 1, 255}, faint_white = {255, 255, 255, 255};
    // One clear and one red sample: the colour stays fully red, and alpha is (255 + 1) / 2 = 128.
    EXPECT_THAT(draw(2, {{black}, {white}, {red}, {red}}).value(), ElementsAre(Pixel{255, 0, 0, 128}));
    // Half of the light is 188 in sRGB; averaging the stored values would give about 128.
    EXPECT_THAT(draw(2, {{red}, {red}, {black}, {black}}).value(), ElementsAre(Pixel{188, 0, 0, 255}));
    EXPECT_THAT(draw(2, {{black}, {white}}).value(), ElementsAre(clear));
    // The faint sample has alpha 1, and (1 + 1) / 3 is 0, so the pixel becomes clear.
    EXPECT_THAT(draw(3, {{faint_black}, {faint_white}, {black}, {white}, {black}, {white}}).value(),
                ElementsAre(clear));
    EXPECT_THAT(draw(4, {{red}}, 3).value(), ElementsAre(Pixel{255, 0, 0, 255}));  // begins with number 24
    // The accumulator expects two pixels, but the pictures have one.
    EXPECT_EQ(draw(2, {{red}}, 0, 2).error(), "표본 화면 크기가 일치하지 않습니다.");
}

}  // namespace
}  // namespace app
