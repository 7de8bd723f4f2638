// Tests fills, mattes and the final encode: processor against GPU, and both against numbers worked out by
// hand.
#include "stage-gpu/canvas/fill.h"

#include <gmock/gmock.h>

#include <cmath>

#include "stage-gpu/passes/adjust.h"
#include "stage-gpu/passes/encode.h"
#include "stage-gpu/passes/matte.h"
#include "stage-gpu/test_pictures.h"

namespace stage {
namespace {

class Fill : public GpuTest {};
class Matte : public GpuTest {};
class Encode : public GpuTest {};

// Two stops share the offset 0.5, which makes a hard edge. The first and last offsets leave a
// stretch at both ends that no pair of stops covers, and alpha varies as well.
const std::vector<FillStop> rainbow{
    {{1, 0, 0, 1}, 0.1f}, {{0, 1, 0, 0.5f}, 0.5f}, {{0, 0.2f, 1, 1}, 0.5f}, {{0.9f, 0.8f, 0.1f, 0}, 0.9f}};

TEST_F(Fill, AgreesToTheTexel) {
    // The last description has a single stop, so there is no pair to mix between.
    const FillDescription descriptions[] = {
        SolidFill{{0.2f, 0.5f, 0.9f, 0.7f}},
        LinearFill{10, 5, 60, 30, rainbow},
        RadialFill{30, 33, 20, rainbow},
        RadialFill{30, 33, 20, {{{0.3f, 0.3f, 0.3f, 1}, 0.5f}}},
    };
    for (const FillDescription& description : descriptions)
        for (bool light : {false, true})
            for (bool gamma : {false, true}) {
                SCOPED_TRACE(testing::Message() << description.index() << light << gamma);
                // The odd width leaves pixels over at the end of a row when several are done at a
                // time, and 41 rows leave one over after five bands of eight.
                expect_same(
                    gamma, [&](const Compositor& on) { return render_fill(on, 67, 41, description, light); });
            }
}

TEST_F(Fill, MixesBetweenStops) {
    // Pixel centres lie at 0.125, 0.375, …, as the axis covers four pixels.
    const LinearFill fill{0, 0, 4, 0, {{{0, 0, 0, 1}, 0.25f}, {{1, 1, 1, 1}, 0.75f}}};
    // The second pixel lies at (0.375 - 0.25) / (0.75 - 0.25) = 0.25 between the stops, the third
    // at 0.75. These values stay as they are if the mixing space is also the working space;
    // otherwise they are converted. The outer pixels lie beyond the stops and keep the end
    // colours, 0 and 1.
    const struct {
        bool light, gamma;
        float second, third;
    } cases[] = {
        {true, false, 0.25f, 0.75f},
        {false, true, 0.25f, 0.75f},
        {false, false, 0.05088f, 0.5225f},  // 0.25 and 0.75, decoded
        {true, true, 0.5371f, 0.8808f},     // the same, encoded again
    };
    for (const auto& c : cases)
        for (bool on_cpu : {false, true}) {
            Compositor on = create_compositor(*gpu, on_cpu);
            on.gamma = c.gamma;
            const Picture made = render_fill(on, 4, 1, fill, c.light).value();
            // A pixel is four half floats, so the reds are at 0, 4, 8 and 12.
            const auto* halves = reinterpret_cast<const uint16_t*>(made.pixels(*gpu).value().get());
            const float reds[] = {half_value(halves[0]), half_value(halves[4]), half_value(halves[8]),
                                  half_value(halves[12])};
            EXPECT_THAT(reds, testing::Pointwise(testing::FloatNear(1e-3f), {0.f, c.second, c.third, 1.f}));
        }
}

TEST_F(Fill, Refuses) {
    const Rgba red{1, 0, 0, 1};
    // The axis is valid here, so that nothing but the offsets can be refused.
    auto stops = [&](std::vector<float> offsets) {
        LinearFill fill{0, 0, 1, 0, {}};
        for (float offset : offsets) fill.stops.push_back({red, offset});
        return fill;
    };
    // Each case breaks one rule. The limit of 4194304 in the text holds for a storage binding of
    // 128 MiB.
    const struct {
        FillDescription fill;
        std::string text;
    } cases[] = {
        {RadialFill{0, 0, 0, {{red, 0}}}, "방사형 그러데이션 반경은 유한한 양수여야 한다. 입력값은 0"},
        {RadialFill{INFINITY, 0, 0, {{red, 0}}},
         "방사형 그러데이션 반경은 유한한 양수여야 한다. 입력값은 inf"},
        {LinearFill{3, 4, 3, 4, {{red, 0}}},
         "그러데이션 기준점 [3.0, 4.0] 또는 방향 벡터 [0.0, 0.0]로 거리를 계산할 수 없다"},
        {stops({}), "색 지점 수는 1~4194304개여야 한다. 입력은 0개다"},
        {stops({0.5f, 0.4f}), "색 지점 위치는 0.5 이상 1 이하여야 한다. 입력값은 0.4"},
        {stops({-0.1f}), "색 지점 위치는 0 이상 1 이하여야 한다. 입력값은 -0.1"},
        {SolidFill{{0, 1.5f, 0, 1}}, "sRGB 색의 각 성분은 0~1이어야 한다. 입력값은 [0.0, 1.5, 0.0, 1.0]"},
    };
    for (const auto& c : cases) {
        auto made = render_fill(create_compositor(*gpu), 4, 4, c.fill, false);
        ASSERT_FALSE(made) << c.text;
        EXPECT_EQ(fmt_gpu_resource_error(made.error()), c.text);
    }
    // The fill itself is valid, so the error comes from the width of 0.
    EXPECT_EQ(
        fmt_gpu_resource_error(render_fill(create_compositor(*gpu), 0, 100, SolidFill{red}, false).error()),
        "캔버스 크기 0×100가 잘못됐다. 각 변은 1~8192픽셀이어야 한다");
}

TEST_F(Matte, AdjustsWhereALayerCovers) {
    // The seeds differ, so that mixing up two of the three inputs would show.
    const auto picture = [](int seed) {
        return random_picture(45, 30, PixelRepresentation::LinearPremul16F, seed);
    };
    expect_same(false, [&](const Compositor& on) {
        return run_adjustment_pass(on, picture(1), picture(2), picture(3), 0.7f);
    });
}

TEST_F(Matte, MultipliesByEachInTurn) {
    const Picture source = random_picture(45, 30, PixelRepresentation::LinearPremul16F, 1);
    std::vector<TrackMatte> mattes;
    for (MatteMode mode :
         {MatteMode::Alpha, MatteMode::LumaInverted, MatteMode::AlphaInverted, MatteMode::Luma})
        mattes.push_back({random_picture(45, 30, PixelRepresentation::LinearPremul16F, 7), mode});
    // Grows the list from one matte to four, since the processor reads the source for the first
    // matte but its own output for the later ones.
    for (size_t count = 1; count <= mattes.size(); ++count)
        expect_same(false, [&](const Compositor& on) {
            return apply_track_mattes(on, source, std::span(mattes).first(count));
        });

    // `one` has a green of 1, so the green of the result is the coverage itself. `half_white` is
    // premultiplied: its luma is 0.5 because its alpha is.
    const Picture one = plain_picture({0.5f, 1, 0, 1}), half_white = plain_picture({0.5f, 0.5f, 0.5f, 0.5f});
    const struct {
        MatteMode mode;
        Picture matte;
        float coverage;
    } cases[] = {
        {MatteMode::Alpha, one, 1},
        {MatteMode::AlphaInverted, one, 0},
        {MatteMode::Luma, half_white, 0.5f},
        {MatteMode::Luma, one, 0.8215f},  // 0.2126 / 2 + 0.7152
        {MatteMode::LumaInverted, one, 0.1785f},
    };
    // Uses `one` as the source too. The inverted luma is 1 - 0.8215 = 0.1785.
    for (const auto& c : cases) {
        const TrackMatte matte{c.matte, c.mode};
        auto made = apply_track_mattes(create_compositor(*gpu), one, {&matte, 1});
        EXPECT_NEAR(first_pixel(made.value())[1], c.coverage, 1e-3);
    }
}

TEST_F(Matte, RefusesOtherSizesAndFormats) {
    const Picture source = plain_picture({}, 4, 3);
    // Returns the text of the error for a single matte on the 4×3 source. It expects a refusal, as
    // it reads the error without looking whether there is one.
    auto refusal = [&](Picture matte) {
        const TrackMatte one{std::move(matte), MatteMode::Alpha};
        return fmt_gpu_resource_error(apply_track_mattes(create_compositor(*gpu), source, {&one, 1}).error());
    };
    // The first matte has the right format and a wrong width; the second has the right size and a
    // wrong format. So each reaches a different check.
    EXPECT_EQ(refusal(plain_picture({}, 5, 3)), "합성 입력 크기 5×3가 기준 크기 4×3와 다르다");
    EXPECT_THAT(refusal(random_picture(4, 3, PixelRepresentation::SrgbPremul8, 1)),
                testing::StartsWith("표본 1개인 2D 텍스처 한 장에 Rgba16Float 형식과 TEXTURE_BINDING"));
}

TEST_F(Encode, AgreesToTheStep) {
    // The width of 75 isn't a multiple of 2, 4 or 8, so the ends of the rows are tested as well.
    const Picture source = random_picture(75, 50, PixelRepresentation::LinearPremul16F, 1);
    for (bool gamma : {false, true})
        for (bool straight : {false, true})
            for (bool dither : {false, true})
                expect_same(gamma, [&](const Compositor& on) {
                    return encode_output_texture(on, source, straight, dither, 12345);
                });
}

TEST_F(Encode, WritesSrgb) {
    // Linear 0.5 encodes to 0.735, which is 188 of 255. With alpha 0.5, straight output first
    // divides 0.25 by alpha and gives 188 again, while premultiplied output gives half of it, 94.
    // Alpha 0 must give zeros and not a division by zero, and values outside 0 to 1 are clamped.
    const struct {
        std::array<float, 4> color;
        bool straight, gamma;
        std::array<int, 4> wanted;
    } cases[] = {
        {{0.5f, 0.25f, 0, 1}, true, false, {188, 137, 0, 255}},
        {{0.5f, 0.25f, 0, 1}, true, true, {128, 64, 0, 255}},
        {{0.25f, 0.125f, 0, 0.5f}, true, false, {188, 137, 0, 128}},
        {{0.25f, 0.125f, 0, 0.5f}, false, false, {94, 68, 0, 128}},
        {{0.5f, 0.5f, 0.5f, 0}, true, false, {0, 0, 0, 0}},
        {{7, -1, 0, 1}, true, false, {255, 0, 0, 255}},
    };
    for (const auto& c : cases)
        for (bool on_cpu : {false, true}) {
            Compositor on = create_compositor(*gpu, on_cpu);
            on.gamma = c.gamma;
            const Picture made =
                encode_output_texture(on, plain_picture(c.color), c.straight, false, 0).value();
            const uint8_t* p = made.pixels(*gpu).value().get();
            // One step of tolerance leaves room for rounding, for example where half of 137 falls
            // between 68 and 69.
            for (int i = 0; i < 4; ++i) EXPECT_NEAR(p[i], c.wanted[i], 1);
        }
}

// If a colour lies between two steps, noise of one step makes both appear. It never exceeds one step and is
// the same in all channels.
TEST_F(Encode, DithersByOneStep) {
    const Picture grey = plain_picture({0.2177f, 0.2177f, 0.2177f, 1}, 64, 64);  // 128.5 of 255
    for (bool on_cpu : {false, true}) {
        const Picture made =
            encode_output_texture(create_compositor(*gpu, on_cpu), grey, true, true, 9).value();
        const uint8_t* p = made.pixels(*gpu).value().get();
        // Counts the pixels that were rounded up to 129.
        int higher = 0;
        for (int i = 0; i < 64 * 64; ++i, p += 4) {
            ASSERT_EQ(p[0], p[1]);
            ASSERT_EQ(p[0], p[2]);
            // Noise must leave an opaque picture opaque.
            ASSERT_EQ(p[3], 255);
            ASSERT_TRUE(p[0] == 128 || p[0] == 129) << int(p[0]);
            higher += p[0] == 129;
        }
        // The colour lies halfway between the steps, so about half of the 4096 pixels should go
        // up. The wide tolerance doesn't ask for a particular pattern of noise.
        EXPECT_NEAR(higher, 2048, 500);
    }
}

}  // namespace
}  // namespace stage
