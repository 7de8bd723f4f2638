// The two executors are each other's test: the same work must give the same texels.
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
const Placing placings[] = {
    {"as it is", {}},
    {"moved", Affine::translate({5, -3})},
    {"half out", Affine::translate({-30, 20})},
    {"between pixels", Affine::translate({2.25, 7.5})},
    {"enlarged", Affine::translate({-8, -9}) * Affine::scale(2.5, 1.5)},
    {"reduced", Affine::translate({3.3, 4.1}) * Affine::scale(0.3, 0.4)},
    {"mirrored", Affine::translate({50, 2}) * Affine::scale(-1, 1)},
    {"turned", Affine::translate({30, 0}) * Affine::rotate(0.6) * Affine::scale(0.8, 0.8)},
    {"sheared and reduced", {0.25, 0.1, 0.15, 0.3, 10, 9}},
    {"nearly whole", Affine::translate({1 + 1e-9, 0})},
};

CanvasLayer layer_of(const Picture& picture, const Affine& transform, BlendMode blend, float opacity) {
    return {transform, picture.width(), picture.height(), picture, opacity, blend};
}

TEST_F(Canvas, PlainBlendsAgreeToTheTexel) {
    for (bool gamma : {false, true})
        for (PixelRepresentation kind : {PixelRepresentation::LinearPremul16F, PixelRepresentation::SrgbPremul16F,
                                         PixelRepresentation::SrgbPremul8, PixelRepresentation::SrgbStraight8})
            for (const Placing& placing : placings) {
                SCOPED_TRACE(testing::Message() << placing.name << ", " << pixel_representation_name(kind)
                                                << (gamma ? ", gamma" : ""));
                const Picture picture = random_picture(71, 53, kind, 1);
                CanvasSettings settings{.width = 67, .height = 61, .background = {0.2f, 0.5f, 0.9f, 0.7f}};
                const CanvasLayer layers[] = {
                    layer_of(picture, {}, BlendMode::Normal, 0.5f),
                    layer_of(picture, placing.transform, BlendMode::Normal, 1),
                };
                expect_same(gamma, [&](const Compositor& on) {
                    return composite_layer_onto_canvas(on, settings, layers);
                });
            }
}

TEST_F(Canvas, AllModesAgreeToTheTexel) {
    const Picture backdrop = random_picture(64, 40, PixelRepresentation::LinearPremul16F, 2);
    const Picture picture = random_picture(64, 40, PixelRepresentation::LinearPremul16F, 3);
    for (size_t mode = 0; mode < blend_mode_names.size(); ++mode)
        for (int form = 0; form < (mode == 0 ? 3 : 2); ++form) {
            SCOPED_TRACE(testing::Message() << blend_mode_names[mode] << ", form " << form);
            CanvasSettings settings{.width = 64, .height = 40, .base = backdrop};
            settings.blend = {.frame = 77, .seed = 5, .strength = form == 2 ? 0.3f : 0, .preserve = form == 1};
            const CanvasLayer layer = layer_of(picture, Affine::translate({3, 1}), BlendMode(mode), 0.8f);
            expect_same(false, [&](const Compositor& on) {
                return composite_layer_onto_canvas(on, settings, {&layer, 1});
            });
        }
}

Picture plain_picture(std::array<float, 4> color, uint32_t width = 1, uint32_t height = 1) {
    auto pixels = std::make_shared<std::vector<uint16_t>>();
    for (uint32_t i = 0; i < width * height; ++i)
        for (float c : color) pixels->push_back(half_of(c));
    return Picture(PixelBytes(pixels, reinterpret_cast<uint8_t*>(pixels->data())), width, height,
                   PixelRepresentation::LinearPremul16F);
}

// Of premultiplied source and backdrop, the backdrop's blue beyond its alpha.
TEST_F(Canvas, BlendsByTheFormulas) {
    const Picture source = plain_picture({0.0625f, 0.375f, 0.25f, 0.5f});
    const Picture backdrop = plain_picture({0.140625f, 0.375f, 1.125f, 0.75f});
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
    for (const auto& c : cases)
        for (bool on_cpu : {false, true}) {
            SCOPED_TRACE(blend_mode_name(c.mode));
            const CanvasLayer layer = layer_of(source, {}, c.mode, 1);
            auto made = composite_layer_onto_canvas(create_compositor(*gpu, on_cpu),
                                                    {.width = 1, .height = 1, .base = backdrop}, {&layer, 1});
            ASSERT_TRUE(made) << fmt_gpu_resource_error(made.error());
            EXPECT_THAT(first_pixel(*made), testing::Pointwise(testing::FloatNear(1e-3f), c.wanted));
        }
}

}  // namespace
}  // namespace stage
