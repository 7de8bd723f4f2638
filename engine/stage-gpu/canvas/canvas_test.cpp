// Compares the processor with the GPU: the same work must give the same texels.
#include "stage-gpu/canvas/canvas.h"

#include <gmock/gmock.h>

#include <cmath>
#include <random>

#include "stage-gpu/test_pictures.h"

namespace stage {
namespace {

class Canvas : public GpuTest {};

struct Placing {
    const char* name;
    Affine transform;
};
// Each row is a different way to sample: whole and fractional shifts, layers cut off by the
// canvas, scaling in both directions, mirroring, and edges that aren't parallel to the axes. The
// last one is a shift that misses a whole pixel by a billionth.
const Placing placings[] = {
    {"as it is", {}},
    {"moved", Affine::translate({5, -3})},
    {"half out", Affine::translate({-30, 20})},
    {"between pixels", Affine::translate({2.25, 7.5})},
    {"enlarged", Affine::translate({-8, -9}) * Affine::scale(2.5, 1.5)},
    {"reduced", Affine::translate({3.3, 4.1}) * Affine::scale(0.3, 0.4)},
    {"mirrored", Affine::translate({50, 2}) * Affine::scale(-1, 1)},
    // At (30, 0) an edge would run right through a point where the corner's coverage is sampled, and the
    // driver's rounding would decide.
    {"turned", Affine::translate({30.2, 0.1}) * Affine::rotate(0.6) * Affine::scale(0.8, 0.8)},
    {"sheared and reduced", {0.25, 0.1, 0.15, 0.3, 10, 9}},
    {"nearly whole", Affine::translate({1 + 1e-9, 0})},
};

// Takes the layer's size from the picture, so the two agree unless a test changes one of them.
CanvasLayer layer_of(const Picture& picture, const Affine& transform, BlendMode blend, float opacity) {
    return {transform, picture.width(), picture.height(), picture, opacity, blend};
}

// Runs through 2 gamma settings, 4 representations, 10 placings and 2 widths, which makes 160
// comparisons.
TEST_F(Canvas, PlainBlendsAgreeToTheTexel) {
    for (bool gamma : {false, true})
        for (PixelRepresentation kind :
             {PixelRepresentation::LinearPremul16F, PixelRepresentation::SrgbPremul16F,
              PixelRepresentation::SrgbPremul8, PixelRepresentation::SrgbStraight8})
            for (const Placing& placing : placings) {
                SCOPED_TRACE(testing::Message() << placing.name << ", " << pixel_representation_name(kind)
                                                << (gamma ? ", gamma" : ""));
                // The background is translucent, so the alpha of the result depends on the layers
                // too.
                const CanvasSettings settings{
                    .width = 67, .height = 61, .background = {0.2f, 0.5f, 0.9f, 0.7f}};
                // A width of 71 is more than the canvas has, while a width of 1 leaves no
                // neighbour to the left or right for sampling.
                for (const uint32_t width : {71, 1}) {
                    const Picture picture = random_picture(width, 53, kind, 1);
                    // The lower layer stays where it is at half opacity, so the placed one above
                    // it blends with varied colours instead of a plain background.
                    const CanvasLayer layers[] = {
                        layer_of(picture, {}, BlendMode::Normal, 0.5f),
                        layer_of(picture, placing.transform, BlendMode::Normal, 1),
                    };
                    // If the lower layer was rounded differently, a darker one above can turn that into two
                    // steps.
                    const auto draw = [&](const Compositor& on) {
                        return composite_layer_onto_canvas(on, settings, layers);
                    };
                    // Kinds with 4 bytes for each pixel hold 8 bits in a channel and may differ by
                    // two; the half-float ones may differ by one.
                    expect_same(gamma, draw, bytes_per_pixel(kind) == 4 ? 2 : 1);
                }
            }
}

TEST_F(Canvas, AllModesAgreeToTheTexel) {
    const Picture backdrop = random_picture(64, 40, PixelRepresentation::LinearPremul16F, 2);
    const Picture picture = random_picture(64, 40, PixelRepresentation::LinearPremul16F, 3);
    // Form 0 is the plain blend, form 1 keeps the backdrop's alpha and form 2 adds a strength of
    // 0.3. The last is tried for mode 0 alone, because a strength is refused for anything but
    // Normal.
    for (size_t mode = 0; mode < blend_mode_names.size(); ++mode)
        for (int form = 0; form < (mode == 0 ? 3 : 2); ++form) {
            SCOPED_TRACE(testing::Message() << blend_mode_names[mode] << ", form " << form);
            CanvasSettings settings{.width = 64, .height = 40, .base = backdrop};
            // The frame and seed are fixed, so both sides work from the same values.
            settings.blend = {
                .frame = 77, .seed = 5, .strength = form == 2 ? 0.3f : 0, .preserve = form == 1};
            // The shift leaves three columns and one row of the canvas uncovered, so modes that
            // change the backdrop outside the layer are compared there too.
            const CanvasLayer layer = layer_of(picture, Affine::translate({3, 1}), BlendMode(mode), 0.8f);
            expect_same(false, [&](const Compositor& on) {
                return composite_layer_onto_canvas(on, settings, {&layer, 1});
            });
        }
}

// The colours are premultiplied. The backdrop's blue exceeds its alpha.
TEST_F(Canvas, BlendsByTheFormulas) {
    // In straight colour the source is (0.125, 0.75, 0.5) at alpha 0.5 and the backdrop (0.1875,
    // 0.5, 1.5) at alpha 0.75. These are binary fractions that a half float holds exactly, so the
    // inputs add no rounding error.
    const Picture source = plain_picture({0.0625f, 0.375f, 0.25f, 0.5f});
    const Picture backdrop = plain_picture({0.140625f, 0.375f, 1.125f, 0.75f});
    // Normal gives red as 0.0625 + 0.5 × 0.140625 = 0.1328 and alpha as 0.5 + 0.5 × 0.75 = 0.875.
    // Multiply gives red as 0.0625 × 0.25 + 0.140625 × 0.5 + 0.0625 × 0.140625 = 0.09473. Add and
    // LinearDodge share their colours and differ in alpha, which is 1 for Add. StencilAlpha and
    // SilhouetteAlpha agree only because the source's alpha is 0.5, so that keeping and removing
    // leave the same half.
    const struct {
        BlendMode mode;
        std::array<float, 4> wanted;
    } cases[] = {
        {BlendMode::Normal, {0.1328f, 0.5625f, 0.8125f, 0.875f}},
        {BlendMode::Multiply, {0.09473f, 0.4219f, 0.9062f, 0.875f}},
        {BlendMode::Screen, {0.1943f, 0.6094f, 1.188f, 0.875f}},
        {BlendMode::Overlay, {0.1035f, 0.5625f, 1.188f, 0.875f}},
        {BlendMode::Add, {0.2031f, 0.75f, 1.375f, 1}},
        {BlendMode::Darken, {0.1328f, 0.4688f, 0.8125f, 0.875f}},
        {BlendMode::ColorBurn, {0.08594f, 0.4062f, 1.188f, 0.875f}},
        {BlendMode::LinearBurn, {0.08594f, 0.375f, 1, 0.875f}},
        {BlendMode::DarkerColor, {0.1328f, 0.5625f, 0.8125f, 0.875f}},
        {BlendMode::Lighten, {0.1562f, 0.5625f, 1.188f, 0.875f}},
        {BlendMode::ColorDodge, {0.1663f, 0.6562f, 1.188f, 0.875f}},
        {BlendMode::LinearDodge, {0.2031f, 0.75f, 1.375f, 0.875f}},
        {BlendMode::LighterColor, {0.1562f, 0.4688f, 1.188f, 0.875f}},
        {BlendMode::SoftLight, {0.1134f, 0.5076f, 1.188f, 0.875f}},
        {BlendMode::HardLight, {0.1035f, 0.5625f, 1.188f, 0.875f}},
        {BlendMode::LinearLight, {0.08594f, 0.6562f, 1.188f, 0.875f}},
        {BlendMode::VividLight, {0.08594f, 0.6562f, 1.188f, 0.875f}},
        {BlendMode::PinLight, {0.1562f, 0.4688f, 1.188f, 0.875f}},
        {BlendMode::HardMix, {0.08594f, 0.6562f, 1.188f, 0.875f}},
        {BlendMode::Difference, {0.1094f, 0.375f, 1, 0.875f}},
        {BlendMode::Exclusion, {0.1855f, 0.4688f, 1, 0.875f}},
        {BlendMode::Subtract, {0.1094f, 0.1875f, 1, 0.875f}},
        {BlendMode::Divide, {0.6484f, 0.5312f, 1.75f, 0.875f}},
        {BlendMode::Hue, {0.08594f, 0.5449f, 0.9707f, 0.875f}},
        {BlendMode::Saturation, {0.1799f, 0.4654f, 1.141f, 0.875f}},
        {BlendMode::Color, {0.1052f, 0.5348f, 0.9723f, 0.875f}},
        {BlendMode::Luminosity, {0.198f, 0.4944f, 1.188f, 0.875f}},
        {BlendMode::StencilAlpha, {0.07031f, 0.1875f, 0.5625f, 0.375f}},
        {BlendMode::StencilLuma, {0.04212f, 0.1123f, 0.337f, 0.2247f}},
        {BlendMode::SilhouetteAlpha, {0.07031f, 0.1875f, 0.5625f, 0.375f}},
        {BlendMode::SilhouetteLuma, {0.0985f, 0.2627f, 0.788f, 0.5253f}},
        {BlendMode::AlphaAdd, {0.1562f, 0.625f, 1, 1}},
        {BlendMode::ClassicColorBurn, {0.01562f, 0.4152f, 1.188f, 0.875f}},
        {BlendMode::ClassicColorDodge, {0.1656f, 0.6938f, 1.188f, 0.875f}},
        {BlendMode::ClassicDifference, {0.1094f, 0.1875f, 1, 0.875f}},
        {BlendMode::LuminescentPremul, {0.1328f, 0.5625f, 0.8125f, 0.875f}},
        {BlendMode::SoftLightW3c, {0.1134f, 0.5076f, 1.188f, 0.875f}},
        {BlendMode::SoftLightFigma, {0.08704f, 0.5156f, 1.188f, 0.875f}},
        {BlendMode::LinearDodgeClamped, {0.2031f, 0.6562f, 1, 0.875f}},
    };
    // The processor and the GPU are each held to the table, so an error that both share is found
    // as well.
    for (const auto& c : cases)
        for (bool on_cpu : {false, true}) {
            SCOPED_TRACE(blend_mode_name(c.mode));
            const CanvasLayer layer = layer_of(source, {}, c.mode, 1);
            auto made = composite_layer_onto_canvas(create_compositor(*gpu, on_cpu),
                                                    {.width = 1, .height = 1, .base = backdrop}, {&layer, 1});
            ASSERT_TRUE(made) << fmt_gpu_resource_error(made.error());
            // The tolerance leaves room for the rounding of the table, which has about four
            // digits.
            EXPECT_THAT(first_pixel(*made), testing::Pointwise(testing::FloatNear(1e-3f), c.wanted));
        }
}

TEST_F(Canvas, ConvertsTheBackground) {
    for (bool on_cpu : {false, true})
        for (bool gamma : {false, true}) {
            Compositor on = create_compositor(*gpu, on_cpu);
            on.gamma = gamma;
            // Without layers, the result is the converted background alone.
            const CanvasSettings settings{.width = 3, .height = 2, .background = {0.5f, 1, 0, 0.5f}};
            // An sRGB value of 0.5 is 0.21404 in linear light, and alpha 0.5 halves it to 0.10702.
            // With gamma it isn't decoded, so 0.5 × 0.5 = 0.25 remains. Green is 1 in both
            // encodings.
            const std::array wanted{gamma ? 0.25f : 0.10702f, 0.5f, 0.f, 0.5f};
            EXPECT_THAT(first_pixel(composite_layer_onto_canvas(on, settings, {}).value()),
                        testing::Pointwise(testing::FloatNear(1e-4f), wanted));
        }
}

TEST_F(Canvas, SkipsWhatDrawsNothingButStencils) {
    const Picture red = plain_picture({1, 0, 0, 1}, 2, 2);
    // A Normal layer that draws nothing leaves the background's alpha of 0.5. A stencil erases
    // whatever it doesn't cover, so it has to run even with opacity 0 or entirely off the canvas.
    // The shift of 7e20 exceeds 64-bit integers, and the tiny scale leaves almost no area. Moved
    // by -2, a layer 2 pixels wide only touches the canvas edge. The silhouette does cover the
    // corner and clears it.
    const struct {
        BlendMode mode;
        float opacity;
        Affine transform;
        float alpha;  // in the corner of the canvas
    } cases[] = {
        {BlendMode::Normal, 0, {}, 0.5f},
        {BlendMode::StencilAlpha, 0, {}, 0},
        {BlendMode::StencilAlpha, 1, Affine::translate({5, 5}), 0},
        {BlendMode::StencilLuma, 1, Affine::translate({-50, 0}), 0},
        {BlendMode::StencilAlpha, 1, Affine::translate({-1.1e9, 7e20}), 0},
        {BlendMode::StencilAlpha, 1, Affine::scale(1e-12, 1e-9), 0},
        {BlendMode::Normal, 1, Affine::translate({-2, 0}), 0.5f},
        {BlendMode::SilhouetteAlpha, 1, {}, 0},
    };
    for (const auto& c : cases)
        for (bool on_cpu : {false, true}) {
            const CanvasSettings settings{.width = 8, .height = 8, .background = {0, 0, 0, 0.5f}};
            const CanvasLayer layer = layer_of(red, c.transform, c.mode, c.opacity);
            auto made = composite_layer_onto_canvas(create_compositor(*gpu, on_cpu), settings, {&layer, 1});
            // The comparison is exact, which works because 0 and 0.5 have no rounding error as
            // half floats.
            EXPECT_EQ(first_pixel(made.value())[3], c.alpha) << blend_mode_name(c.mode) << c.transform.e;
        }
}

// Each sample reads a single source pixel, so black and white columns show how many samples there are.
TEST_F(Canvas, TakesMoreSamplesForExports) {
    std::vector<uint16_t> columns;
    // Only the middle column of each three is white.
    for (int x = 0; x < 30; ++x) columns.insert(columns.end(), {half_of(x % 3 == 1), 0, 0, half_of(1)});
    // `PixelBytes` gets the vector's owner together with a pointer into it, so the vector has to
    // stay as it is after this.
    auto pixels = std::make_shared<std::vector<uint16_t>>(columns);
    const Picture picture(PixelBytes(pixels, reinterpret_cast<uint8_t*>(pixels->data())), 30, 1,
                          PixelRepresentation::LinearPremul16F);
    for (bool final_quality : {false, true}) {
        const CanvasSettings settings{
            .width = 10, .height = 1, .background = {0, 0, 0, 0}, .final_quality = final_quality};
        // Three columns shrink to one canvas pixel. Two samples across it fall at 0.75 and 2.25 in
        // the layer, three at 0.5, 1.5 and 2.5.
        const CanvasLayer layer = layer_of(picture, Affine::scale(1 / 3., 1), BlendMode::Normal, 1);
        auto made = composite_layer_onto_canvas(create_compositor(*gpu), settings, {&layer, 1});
        // Three samples hit the centres of the columns; two fall between them, each a quarter into the white.
        EXPECT_NEAR(first_pixel(made.value())[0], final_quality ? 1 / 3. : 0.25, 1e-3);
    }
}

TEST_F(Canvas, ManyLayersKeepTheirOrder) {
    std::vector<CanvasLayer> layers;
    // Layers of 9×7 start at -4 to 85 across and -3 to 66 down, so some are cut off and some miss
    // the canvas. Alpha is 0.75 and no colour exceeds it, which keeps them validly premultiplied
    // and lets lower layers show through, so a swapped order would change the result. Every tenth
    // layer uses Screen, which mixes modes within the sequence.
    for (int i = 0; i < 700; ++i)
        layers.push_back(layer_of(plain_picture({i % 7 / 8.f, i % 5 / 8.f, i % 3 / 4.f, 0.75f}, 9, 7),
                                  Affine::translate({double(i * 37 % 90) - 4, double(i * 53 % 70) - 3}),
                                  i % 10 == 0 ? BlendMode::Screen : BlendMode::Normal, 1));
    const CanvasSettings settings{.width = 83, .height = 65, .background = {0, 0, 0, 1}};
    expect_same(false,
                [&](const Compositor& on) { return composite_layer_onto_canvas(on, settings, layers); });
}

TEST_F(Canvas, RefusesInOrder) {
    const Picture picture = plain_picture({1, 0, 0, 1}, 2, 2);
    struct Case {
        CanvasSettings settings;
        CanvasLayer layer;
        std::string text;
    };
    const CanvasSettings fine{.width = 4, .height = 4};
    const CanvasLayer plain = layer_of(picture, {}, BlendMode::Normal, 1);
    // All nine cases start from the same valid input, and each then gets its own fault. The texts
    // are compared in full, so a change to a message's wording needs a change here.
    std::vector<Case> cases(9, {fine, plain, ""});
    cases[0].settings.width = 8193;
    cases[0].text = "캔버스 크기 8193×4가 잘못됐다. 각 변은 1~8192픽셀이어야 한다";
    cases[1].settings.blend.strength = 1.5f;
    cases[1].text = "추가 세기는 0~1이어야 한다. 입력값은 1.5";
    cases[2].settings.background = {0, 1.01f, 0, 1};
    cases[2].text = "sRGB 색의 각 성분은 0~1이어야 한다. 입력값은 [0.0, 1.01, 0.0, 1.0]";
    // A strength of 0.5 is within its range, so the refusal comes from the mode alone.
    cases[3].settings.blend.strength = 0.5f;
    cases[3].layer.blend = BlendMode::Multiply;
    cases[3].text = "추가 세기 0.5는 Normal에서만 쓸 수 있다. 입력 모드는 Multiply";
    // The picture is still 2 pixels wide.
    cases[4].layer.width = 3;
    cases[4].text = "레이어 크기 3×2가 텍스처 크기 2×2와 다르다";
    cases[5].layer.opacity = NAN;
    cases[5].text = "레이어 불투명도는 0~1이어야 한다. 입력값은 NaN";
    // A scale of 0 flattens the layer to a line, which can't be inverted.
    cases[6].layer.transform = Affine::scale(0, 1);
    cases[6].text =
        "레이어 변환의 역행렬을 유한한 값으로 나타낼 수 없다. 입력 행렬은 [0.0, 0.0, 0.0, 1.0, 0.0, 0.0]";
    // The factor itself is finite and can be inverted, but 2 × 1e308 exceeds the largest double,
    // so the right edge becomes infinite.
    cases[7].layer.transform = Affine::scale(1e308, 1);
    cases[7].text = "레이어 경계가 유한하지 않다. 계산된 경계는 [0.0, 0.0, inf, 2.0]";
    // The texture has the right size and usage, but its 8-bit format contradicts the half-float
    // representation it is given.
    cases[8].layer.picture =
        Picture(create_stage_texture(*gpu, "", 2, 2, WGPUTextureFormat_RGBA8Unorm).value(),
                PixelRepresentation::LinearPremul16F);
    cases[8].text =
        "표본 1개인 2D 텍스처 한 장에 Rgba16Float 형식과 TEXTURE_BINDING 용도가 필요하다. 실제 값은 D2, 깊이 "
        "또는 장수 1, 표본 1개, Rgba8Unorm, COPY_SRC | COPY_DST | TEXTURE_BINDING | RENDER_ATTACHMENT";
    for (const Case& c : cases) {
        auto made = composite_layer_onto_canvas(create_compositor(*gpu), c.settings, {&c.layer, 1});
        // Stops before `error()` is read from a result that has none.
        ASSERT_FALSE(made) << c.text;
        EXPECT_EQ(fmt_gpu_resource_error(made.error()), c.text);
    }
}

}  // namespace
}  // namespace stage
