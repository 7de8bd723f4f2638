// Compares the passes that exist only as shaders with small pictures worked out by hand.
#include <gmock/gmock.h>

#include <cmath>

#include "stage-gpu/passes/adjust.h"
#include "stage-gpu/passes/grid.h"
#include "stage-gpu/passes/masks.h"
#include "stage-gpu/passes/optics.h"
#include "stage-gpu/passes/plane.h"
#include "stage-gpu/passes/shutter.h"
#include "stage-gpu/test_pictures.h"

namespace stage {
namespace {

// Four half floats, so 8 bytes per pixel; red_at and dots rely on this layout.
constexpr auto working = PixelRepresentation::LinearPremul16F;

// Gives an empty string on success, so a test that expects a refusal also fails when the call goes
// through.
template <class T>
std::string refusal(const Result<T, GpuResourceError>& result) {
    return result ? "" : fmt_gpu_resource_error(result.error());
}

class Passes : public GpuTest {
  protected:
    // Red is the first of four 2-byte channels: in a picture 5 wide, (4, 2) is pixel 14 and starts
    // at byte 112. The value is read as stored, that is, premultiplied.
    static float red_at(const Picture& picture, uint32_t x, uint32_t y) {
        uint16_t bits;
        std::memcpy(&bits, picture.pixels(*gpu).value().get() + (size_t(y) * picture.width() + x) * 8, 2);
        return half_value(bits);
    }
    // A picture with some opaque white pixels and nothing else.
    static Picture dots(uint32_t width, uint32_t height, const std::function<bool(uint32_t, uint32_t)>& lit) {
        auto pixels = std::make_shared<std::vector<uint16_t>>();
        // Writes the same number to all four channels, so unlit pixels are transparent as well as
        // black.
        for (uint32_t y = 0; y < height; ++y)
            for (uint32_t x = 0; x < width; ++x) pixels->insert(pixels->end(), 4, half_of(lit(x, y)));
        // The pointer to the bytes shares ownership of the vector, which therefore lives as long
        // as the picture does.
        return Picture(PixelBytes(pixels, reinterpret_cast<uint8_t*>(pixels->data())), width, height,
                       working);
    }
};

class Masks : public Passes {
  protected:
    using Work = std::function<Result<StageTexture, GpuResourceError>(GpuCommands&, const StageTexture&)>;

    // Applies the work to the mask, and returns it as the red of a white layer.
    static Picture masked(const Picture& mask, const Work& work) {
        GpuCommands commands(*gpu);
        // TRY returns from the enclosing function, so the steps sit in a lambda called on the
        // spot; any failure then ends up in `made`. The work and the cut are recorded into the
        // same commands and submitted once. As the layer is white, its red after the cut equals
        // the coverage.
        auto made = [&]() -> Result<StageTexture, GpuResourceError> {
            const Picture white = plain_picture({1, 1, 1, 1}, mask.width(), mask.height());
            StageTexture shape = TRY(work(commands, TRY(mask.texture(*gpu))));
            StageTexture cut = TRY(apply_mask(commands, TRY(white.texture(*gpu)), shape));
            TRY(commands.submit());
            return cut;
        }();
        EXPECT_TRUE(made) << refusal(made);
        return Picture(made.value(), working);
    }
};

// A straight edge turns into the integral of a normal distribution, at any size that the mask is reduced to.
TEST_F(Masks, FeatherIsNormal) {
    for (bool vertical : {false, true})
        for (float feather : {0.f, 1.f, 5.f, 32.f, 35.f, 129.f, 133.f, 512.f}) {
            // The standard deviation in whole pixels that the blur is expected to have: a feather
            // of 5 gives floor(2.35) = 2, and 512 gives 189. Feathers 0 and 1 both give 0, which
            // stands for an unchanged edge.
            const int radius = int(std::floor(0.37 * feather + 0.5));
            // The furthest samples lie 2 * 189 = 378 pixels from the edge, well away from the ends
            // of the picture. 1402 is divisible by 2 but not by 4, so the edge falls inside a
            // texel once the mask is reduced by 4 or more.
            const uint32_t length = 2800, edge = 1402;
            const Picture half = vertical ? dots(2, length, [&](uint32_t, uint32_t y) { return y >= edge; })
                                          : dots(length, 2, [&](uint32_t x, uint32_t) { return x >= edge; });
            const Picture made = masked(half, [&](GpuCommands& commands, const StageTexture& mask) {
                return feather_mask(commands, mask, vertical, feather);
            });
            for (int at : {-2 * radius, -radius, -1, 0, radius / 2, 2 * radius}) {
                // `at` may be negative; unsigned arithmetic wraps around to the right index, as in
                // 1402 - 378 = 1024.
                const uint32_t i = edge + at;
                // The centre of a pixel lies half a pixel past its index. With a feather of 5 the
                // first lit pixel is 0.5 / 2 = 0.25 deviations inside, where the normal integral
                // is about 0.599. Without blur the step itself is expected, which also avoids a
                // division by zero.
                const double wanted =
                    radius ? 0.5 * std::erfc(-(at + 0.5) / radius / std::sqrt(2.0)) : at >= 0;
                EXPECT_NEAR(vertical ? red_at(made, 0, i) : red_at(made, i, 0), wanted, 0.006)
                    << feather << " at " << at;
            }
        }
}

TEST_F(Masks, WidthsScaleTheFeather) {
    const Picture half = dots(400, 2, [](uint32_t x, uint32_t) { return x >= 200; });
    // Red says a quarter, green the full width: along x only red counts.
    const Picture widths = plain_picture({0.25f, 1, 0, 1}, 400, 2);
    auto soften = [&](float feather, bool scaled) {
        return masked(half, [&](GpuCommands& commands, const StageTexture& mask) {
            return feather_mask(commands, mask, false, feather,
                                scaled ? widths.texture(*gpu).value() : nullptr);
        });
    };
    // 200 * 0.25 = 50, so the plain call must give nearly the same edge. Reading green instead
    // would leave the feather at 200.
    compare(soften(200, true), soften(50, false), 2);
}

TEST_F(Masks, Combine) {
    const float t = 0.75f, m = 0.5f;  // the masks so far, and the new one at half opacity
    // With these numbers Add gives 0.75 + 0.5 - 0.375 = 0.875, Subtract and Intersect 0.375,
    // Lighten 0.75, Darken 0.5, and Difference 0.375 + 0.125 = 0.5. As the first mask, Subtract
    // takes away from full coverage, while the other modes give the mask itself.
    const std::pair<MaskCombine, std::pair<float, float>> cases[] = {
        // after other masks, and as the first one
        {MaskCombine::Add, {t + m - t * m, m}}, {MaskCombine::Subtract, {t * (1 - m), 1 - m}},
        {MaskCombine::Intersect, {t * m, m}},   {MaskCombine::Lighten, {t, m}},
        {MaskCombine::Darken, {m, m}},          {MaskCombine::Difference, {t * (1 - m) + m * (1 - t), m}},
    };
    const Picture full = plain_picture({1, 1, 1, 1}), none = plain_picture({0, 0, 0, 0});
    for (auto [mode, wanted] : cases)
        for (bool inverted : {false, true})
            for (bool first : {false, true}) {
                // An inverted empty mask covers as much as a plain full one, so both share the
                // wanted values.
                const Picture made =
                    masked(inverted ? none : full,
                           [&](GpuCommands& commands,
                               const StageTexture& mask) -> Result<StageTexture, GpuResourceError> {
                               // Stays null for the first mask. Otherwise a full mask added at
                               // opacity t makes an even coverage of 0.75 to combine with.
                               StageTexture before;
                               if (!first)
                                   before = TRY(combine_mask(commands, TRY(full.texture(*gpu)), nullptr,
                                                             MaskCombine::Add, t, false));
                               return combine_mask(commands, mask, before, mode, m, inverted);
                           });
                EXPECT_NEAR(red_at(made, 0, 0), first ? wanted.second : wanted.first, 1e-3) << int(mode);
            }
}

TEST_F(Passes, ShutterTakesTheMean) {
    const Picture a = plain_picture({0.25f, 0, 0, 1}, 5, 3), b = plain_picture({1, 0, 0, 1}, 5, 3);
    const Picture four[] = {a, a, a, b};
    // (3 * 0.25 + 1) / 4 = 0.4375, which a half float holds exactly. The pixel read is the last
    // one, so the whole area must have been drawn.
    EXPECT_EQ(red_at(run_temporal_average(*gpu, four).value(), 4, 2), 0.4375f);
    const Picture odd[] = {plain_picture({NAN, INFINITY, 1, 1}), plain_picture({1, 0, 1, 1}),
                           plain_picture({1, 0, 1, 1}), plain_picture({2, 0, 1, 1})};
    // Red is (1 + 2) / 4: the 1 right after the NaN is lost with it, yet the divisor remains 4.
    // The infinite green ends at 65504, the largest finite half float.
    EXPECT_EQ(first_pixel(run_temporal_average(*gpu, odd).value()),
              (std::array{0.75f, 65504.f, 1.f, 1.f}));  // NaN resets the sum

    ShutterAccumulator sum = create_shutter_accumulator(*gpu, 5, 3).value();
    EXPECT_EQ(refusal(average_shutter_samples(*gpu, sum)), "평균을 낼 셔터 표본이 0개다");
    for (int frame = 0; frame < 2; ++frame) {  // the second must not include the first
        for (const Picture* sample : {&a, &b, &b}) ASSERT_TRUE(add_shutter_sample(*gpu, sum, *sample));
        // (0.25 + 1 + 1) / 3 = 0.75.
        EXPECT_EQ(red_at(average_shutter_samples(*gpu, sum).value(), 4, 2), 0.75f);
    }
    EXPECT_EQ(refusal(add_shutter_sample(*gpu, sum, plain_picture({}, 4, 3))),
              "셔터 표본 크기 4×3가 누적기 크기 5×3와 다르다");
    // Sixteen samples still fit here, so averaging has emptied the accumulator and the refused
    // sample was not counted. The seventeenth is too many.
    for (int i = 0; i < 16; ++i) ASSERT_TRUE(add_shutter_sample(*gpu, sum, a));
    EXPECT_EQ(refusal(add_shutter_sample(*gpu, sum, a)), "셔터 표본은 최대 16개다. 이미 16개를 받았다");
    // 4096 * 4096 pixels at 16 bytes each make 268435456 bytes, twice the limit.
    EXPECT_EQ(refusal(create_shutter_accumulator(*gpu, 4096, 4096)),
              "셔터 누적에 268435456바이트가 필요한데 장치 한도는 134217728바이트다");
}

TEST_F(Passes, OpticsDoOnlyWhatIsAsked) {
    const Compositor on = create_compositor(*gpu, false);
    const Picture dark = dots(33, 33, [](uint32_t x, uint32_t y) { return x == 16 && y == 16; });
    OpticsSettings none;
    // With the default settings all effects are off, so the picture itself comes back without a
    // pass being drawn.
    EXPECT_TRUE(apply_optics(on, dark, none, 0, true).value().same_as(dark));

    // A bright pixel spreads light over its transparent surroundings; a dim one is below the threshold.
    OpticsSettings glow = none;
    glow.bloom = 1;
    const Picture spread = apply_optics(on, dark, glow, 0, true).value();
    EXPECT_GT(red_at(spread, 13, 16), 0.002f);
    // Both pixels are 3 away from the lit one at 16, so a blur without a sideways shift gives them
    // equal light.
    EXPECT_NEAR(red_at(spread, 13, 16), red_at(spread, 19, 16), 1e-4f);
    const Picture dim = plain_picture({0.2f, 0.2f, 0.2f, 1}, 33, 33);
    // The tolerance is 0: below the threshold, bloom must add nothing at all.
    compare(apply_optics(on, dim, glow, 0, true).value(), dim, 0);

    // Grain changes from frame to frame and leaves black and white alone.
    OpticsSettings grain = none;
    grain.grain = 1;
    const Picture grey = plain_picture({0.5f, 0.5f, 0.5f, 1}, 9, 9);
    const Picture frame_1 = apply_optics(on, grey, grain, 1, true).value();
    const Picture frame_2 = apply_optics(on, grey, grain, 2, true).value();
    EXPECT_NE(red_at(frame_1, 3, 3), red_at(frame_2, 3, 3));
    EXPECT_NEAR(red_at(frame_1, 3, 3), 0.5f, 0.05f);
    // This picture holds nothing but opaque white and clear pixels, so even full grain must leave
    // it exactly as it was.
    compare(apply_optics(on, dark, grain, 1, true).value(), dark, 0);

    // A lens moves everything but the centre, and chromatic aberration separates the colours.
    OpticsSettings lens = none;
    lens.lens_distortion = 0.5f;
    lens.chromatic_aberration = 1;
    const Picture stripe = dots(101, 11, [](uint32_t x, uint32_t) { return x >= 90; });
    const Picture bent = apply_optics(on, stripe, lens, 0, true).value();
    // Pixel 50 is the middle of 101. It stays in place and is far from the stripe, so no light may
    // reach it.
    EXPECT_EQ(red_at(bent, 50, 5), 0);
    EXPECT_NE(red_at(bent, 90, 5), 1);

    // The other settings are copies made earlier, so this change reaches just the next call.
    none.grain = NAN;
    EXPECT_EQ(refusal(apply_optics(on, dark, none, 0, true)), "그레인 값은 유한해야 한다. 입력값은 NaN");
    // The smallest picture: every level of the bloom pyramid stays at 1 by 1.
    EXPECT_TRUE(apply_optics(on, plain_picture({1, 1, 1, 1}), glow, 0, true));
}

TEST_F(Passes, OpticsAgreeToTheTexel) {
    using Change = void (*)(OpticsSettings&);
    const std::pair<const char*, Change> cases[] = {
        {"grain", [](auto& s) { s.grain = 0.8f, s.seed = 5; }},
        {"lens", [](auto& s) { s.lens_distortion = 0.4f; }},
        {"pincushion", [](auto& s) { s.lens_distortion = -0.5f; }},
        {"fringes", [](auto& s) { s.chromatic_aberration = 1; }},
        {"glow", [](auto& s) { s.bloom = 1.5f, s.bloom_threshold = 0.4f; }},
        {"all",
         [](auto& s) {
             s.bloom = 1, s.bloom_radius = 3, s.grain = 0.3f, s.lens_distortion = 0.2f,
             s.chromatic_aberration = 0.5f;
         }},
    };
    // Odd sides make the halved levels round up, and a side of 1 stays 1 while the other shrinks
    // from 33 to 3.
    const FrameSize sizes[] = {{67, 45}, {64, 40}, {1, 33}, {33, 1}};
    for (const auto& [name, change] : cases)
        for (const FrameSize& size : sizes) {
            SCOPED_TRACE(testing::Message() << name << ", " << debug_frame_size(size));
            const Picture picture = random_picture(size.width, size.height, working, 3);
            OpticsSettings settings;
            change(settings);
            expect_same(
                false,
                [&](const Compositor& on) {
                    // The frame number needs more than 32 bits. If one implementation dropped the
                    // upper part, it would count as frame 77 there and the grain would differ.
                    // Final quality is used at the width of 64 alone, so both settings are
                    // covered.
                    return apply_optics(on, picture, settings, 77 + (1ull << 33), size.width == 64);
                },
                4);
        }
}

TEST_F(Passes, ShuttersAgreeToTheTexel) {
    std::vector<Picture> samples;
    // The index serves as the seed, so the samples differ from each other; the counts below take
    // the first 2, 4 or all 16 of them.
    for (uint32_t i = 0; i < 16; ++i) samples.push_back(random_picture(21, 9, working, i));
    for (const size_t count : {2, 4, 16})
        expect_same(false, [&](const Compositor& on) {
            return average_pictures(on, std::span(samples).first(count));
        });
}

TEST_F(Passes, AdjustmentMixesByCoverage) {
    const Picture below = plain_picture({0.5f, 0, 0, 1}), changed = plain_picture({1, 0, 0, 1});
    // The colour is 0 and the alpha is one half: coverage comes from alpha. At full opacity the
    // result is halfway between 0.5 and 1, so 0.75; at opacity 0 the picture below remains.
    const Picture half = plain_picture({0, 0, 0, 0.5f});
    EXPECT_EQ(red_at(run_adjustment_pass(create_compositor(*gpu), below, changed, half, 1).value(), 0, 0),
              0.75f);
    EXPECT_EQ(red_at(run_adjustment_pass(create_compositor(*gpu), below, changed, half, 0).value(), 0, 0),
              0.5f);
    EXPECT_EQ(refusal(run_adjustment_pass(create_compositor(*gpu), below, changed, half, 1.5f)),
              "조정 레이어 불투명도는 0~1이어야 한다. 입력값은 1.5");
    EXPECT_EQ(refusal(run_adjustment_pass(create_compositor(*gpu), below, plain_picture({}, 2, 1), half, 1)),
              "합성 입력 크기 2×1가 기준 크기 1×1와 다르다");
}

TEST_F(Passes, GridsMoveAndReduce) {
    // Columns 0, 4 and 8 are lit.
    const Picture stripes = dots(12, 4, [](uint32_t x, uint32_t) { return x % 4 == 0; });
    auto placed = [&](const GridPlacement& placement) {
        GpuCommands commands(*gpu);
        auto made = place_on_grid(commands, stripes.texture(*gpu).value(), 6, 2, placement);
        EXPECT_TRUE(made && commands.submit()) << refusal(made);
        const Picture picture(made.value(), working);
        return std::array{red_at(picture, 0, 0), red_at(picture, 1, 0), red_at(picture, 2, 0)};
    };
    using Three = std::array<float, 3>;
    // Pixel x of the new grid reads x + 3, so columns 3, 4 and 5, of which the middle one is lit.
    EXPECT_EQ(placed({.taps = {0, 0}, .shift = {3, 0}}), (Three{0, 1, 0}));
    // Half a pixel further on, the first sample lies between columns 0 and 1 and mixes them to
    // 0.5; the next two lie between dark ones.
    EXPECT_EQ(placed({.offset = {0.5f, 0}}), (Three{0.5f, 0, 0}));
    EXPECT_EQ(placed({.origin = {4, 0}}), (Three{1, 0, 0}));
    // Each new pixel spans four columns, one of them lit, and four taps average them to 0.25.
    EXPECT_EQ(placed({.axes = {4, 0, 0, 1}, .taps = {4, 1}}), (Three{0.25f, 0.25f, 0.25f}));
}

class Planes : public Passes {
  protected:
    // A layer of 40 x 20, tilted about its left edge and seen from a distance of 100.
    static PlaneProjection tilted(double tilt) {
        // The matrix times (u, v, 1) is (f u c, f v, f + u s), and dividing by the last value, the
        // depth, gives the points below. Matrix and points must agree, since drawing maps the
        // corners back through the inverse. At tilt 0 the depth is 100 throughout and x = u, y =
        // v. The depth stays positive at any tilt, because u is at most 40.
        const double c = std::cos(tilt), s = std::sin(tilt), f = 100;
        // The point (u, v) is at x = u c and depth f + u s, so it is seen at f x / depth.
        PlaneProjection projection{{}, {{{f * c, 0, 0}, {0, f, 0}, {s, 0, f}}}};
        for (auto [u, v] : {std::pair(0., 0.), {40., 0.}, {40., 20.}, {0., 20.}}) {
            const double depth = f + u * s;
            projection.points.push_back({u, v, f * u * c / depth, f * v / depth, depth});
        }
        return projection;
    }
};

TEST_F(Planes, AreSeenInPerspective) {
    const Compositor on = create_compositor(*gpu, false);
    const Picture layer = random_picture(40, 20, working, 4);
    const Picture flat = render_projected_plane(on, 40, 20, tilted(0), layer, true).value();
    compare(flat, layer, 1);

    // Tilted by 60 degrees, the far edge is shorter by the factor 100 / 134.6 and lies at 14.85.
    const Picture white = plain_picture({1, 1, 1, 1}, 40, 20);
    const Picture turned = render_projected_plane(on, 40, 20, tilted(M_PI / 3), white, true).value();
    EXPECT_EQ(red_at(turned, 5, 5), 1);
    // The far edge is at 40 * 0.5 * 100 / 134.64 = 14.854, so pixel 14 is covered to 0.854 and
    // pixel 15 not at all.
    EXPECT_NEAR(red_at(turned, 14, 5), 0.854f, 0.01f);
    EXPECT_EQ(red_at(turned, 15, 5), 0);
    // The lower edge falls from y = 20 on the left to 14.85 at the far edge. At x = 13.5 it is at
    // about 15.3, above pixel 16; at x = 2.5 it is at about 19.1, below pixel 17.
    EXPECT_EQ(red_at(turned, 13, 16), 0);
    EXPECT_EQ(red_at(turned, 2, 17), 1);

    // A projection without points is valid and leaves the canvas clear.
    const Picture empty = render_projected_plane(on, 40, 20, {}, white, true).value();
    EXPECT_EQ(red_at(empty, 5, 5), 0);
}

// In an sRGB-encoded working space the layer is encoded already.
TEST_F(Planes, KeepTheWorkingSpace) {
    const Picture grey = plain_picture({0.5f, 0.5f, 0.5f, 1}, 40, 20);
    // The same bytes under another label, without conversion. In an encoded working space 0.5 must
    // come out as 0.5; decoding it on the way would give about 0.21.
    const Picture encoded(grey.pixels_here(), 40, 20, PixelRepresentation::SrgbPremul16F);
    for (bool on_cpu : {false, true}) {
        Compositor on = create_compositor(*gpu, on_cpu);
        on.gamma = true;
        EXPECT_EQ(red_at(render_projected_plane(on, 40, 20, tilted(0), encoded, true).value(), 9, 9), 0.5f);
    }
}

// Covers small and large planes, cut off by the canvas, seen almost edge-on, for every kind of picture.
TEST_F(Planes, AgreeToTheTexel) {
    // Scales and shifts the plane on the canvas. A canvas x is row 0 over row 2, so scaling it and
    // adding x means scaling row 0 and adding x times row 2; y works likewise with row 1. Row 2
    // and the depths stay the same, and the points get the same change so that they still fit the
    // matrix.
    const auto scaled = [](PlaneProjection plane, double scale, double x, double y) {
        for (PlanePoint& p : plane.points) p.x = p.x * scale + x, p.y = p.y * scale + y;
        for (int k = 0; k < 3; ++k) {
            plane.matrix[0][k] = plane.matrix[0][k] * scale + x * plane.matrix[2][k];
            plane.matrix[1][k] = plane.matrix[1][k] * scale + y * plane.matrix[2][k];
        }
        return plane;
    };
    // The third plane runs over the left, top and bottom of the canvas of 51 by 33. The last one
    // is about 0.67 pixels wide.
    const PlaneProjection planes[] = {tilted(0), tilted(M_PI / 3), scaled(tilted(0.7), 2.3, -20.4, -5.2),
                                      scaled(tilted(1.2), 0.35, 10.2, 7), scaled(tilted(-1.4), 0.06, 9, 9.5)};
    for (const PlaneProjection& plane : planes)
        for (const auto kind : {PixelRepresentation::LinearPremul16F, PixelRepresentation::SrgbPremul16F,
                                PixelRepresentation::SrgbPremul8, PixelRepresentation::SrgbStraight8})
            for (const bool final_quality : {false, true}) {
                SCOPED_TRACE(testing::Message() << &plane - planes << ", " << pixel_representation_name(kind)
                                                << ", " << final_quality);
                const Picture layer = random_picture(40, 20, kind, 7);
                expect_same(
                    false,
                    [&](const Compositor& on) {
                        return render_projected_plane(on, 51, 33, plane, layer, final_quality);
                    },
                    4);
            }
}

TEST_F(Planes, RefuseWhatCannotBeDrawn) {
    const Picture layer = plain_picture({1, 1, 1, 1}, 40, 20);
    // Breaks one thing in a sound projection; the message then shows which check caught it.
    auto refused = [&](const std::function<void(PlaneProjection&)>& change) {
        PlaneProjection projection = tilted(0);
        change(projection);
        return refusal(render_projected_plane(create_compositor(*gpu), 40, 20, projection, layer, true));
    };
    using testing::StartsWith;
    EXPECT_EQ(refused([](auto& p) { p.points.resize(2); }),
              "절단 평면의 꼭짓점이 2개다. 0개나 3~6개가 필요하다");
    EXPECT_THAT(refused([](auto& p) { p.points[1].depth = NAN; }),
                StartsWith("평면 좌표에 유한하지 않은 값이 있다. [[0.0, 0.0, 0.0, 0.0, 100.0], [40.0, "));
    EXPECT_THAT(refused([](auto& p) { p.matrix[1][1] = INFINITY; }),
                StartsWith("평면 행렬에 유한하지 않은 값이 있다. [[100.0, 0.0, 0.0], [0.0, inf, 0.0]"));
    EXPECT_EQ(
        refused([](auto& p) { p.matrix[1] = {}; }),
        "원근 행렬 [[100.0, 0.0, 0.0], [0.0, 0.0, 0.0], [0.0, 0.0, 100.0]]의 행렬식 0으로 역변환할 수 없다");
    // Corner 1 belongs at x = 40. The matrix is unchanged, so x = 50 maps back to u = 50, outside
    // the layer.
    EXPECT_THAT(refused([](auto& p) { p.points[1].x = 50; }),
                StartsWith("절단점 1의 원본 좌표 (50, 0)가 40×20 밖이다"));
    // Swapping two neighbours makes the outline cross itself. All corners still map back into the
    // layer, so the test for a convex order has to catch it.
    EXPECT_THAT(refused([](auto& p) { std::swap(p.points[0], p.points[1]); }),
                StartsWith("평면 꼭짓점이 중복되었거나 볼록한 순서가 아니다. "));
    EXPECT_THAT(refused([](auto& p) { p.points[1] = p.points[0]; }),
                StartsWith("평면 꼭짓점이 중복되었거나 볼록한 순서가 아니다. "));
}

TEST_F(Planes, MatricesAreInverted) {
    // No entry is zero and the matrix is not symmetric, so a wrong sign or a missed transposition
    // would show in the product.
    const PerspectiveMatrix m{{{2, 1, 7}, {0.5, 3, -4}, {0.01, -0.02, 1}}};
    const PerspectiveMatrix back = invert_perspective(m).value();
    for (int i = 0; i < 3; ++i)
        for (int k = 0; k < 3; ++k) {
            double sum = 0;
            for (int j = 0; j < 3; ++j) sum += m[i][j] * back[j][k];
            EXPECT_NEAR(sum, i == k, 1e-12);
        }
}

}  // namespace
}  // namespace stage
