/*
 * Checks effects from their definition to the finished texels, and the messages of those that are
 * refused. Test pictures are uploaded, sent through an effect, a surface filter, a backdrop
 * capture or a list of recorded passes, and downloaded again for comparison. The tests share the
 * runtime of test_runtime(), so those that switch `on_cpu` put the old value back at their end,
 * and the one that loses its device makes a runtime of its own.
 */
#include "stage-fx/run.h"

#include <cmath>

#include "stage-fx/shared/backdrop.h"
#include "stage-fx/shared/surface.h"
#include "stage-fx/test_pictures.h"
#include "stage-gpu/pool.h"
#include "stage-gpu/readback.h"

// Declared only here: makes the device fail as if its driver had crashed.
extern "C" void wgpuDeviceForceLoss(WGPUDevice, WGPUDeviceLostReason, WGPUStringView message);

namespace stage {
namespace {

// Starts away from the origin, so a result that ignores the picture's position differs from the
// expected one.
constexpr PixelRect place = {2, 3, 8, 6};

// Gives an empty string when the effect runs, so a table of cases can hold successes and refusals
// in the same column.
std::string fault_of(const EffectNodeDef& def, const EffectContext& context = {},
                     const std::optional<Affine>& grid = {}) {
    const auto result = run_effect_plan(test_runtime(), upload(TestPicture(place)), def, {}, context, grid);
    return result ? "" : fmt_effect_error(result.error());
}

TEST(RunEffect, ChecksWhatItIsGiven) {
    // EffectNodeDef keeps only a reference to its properties, so these maps need names and must
    // outlive the cases below.
    const PropMap none, number = {{"kernel", 1.0}}, choice = {{"kernel", std::string("box")}},
                        path = {{"blurriness", PathValue{}}}, wide = {{"blurriness", 30000.0}};
    const std::string scale = "texels_per_pixel은 0보다 큰 유한한 수여야 한다: ",
                      grid = "입자 격자 변환 오류";
    // An empty message stands for success. The limits are tested from both sides: a scale of 0 is
    // refused but 1e-45f, the smallest positive float, is accepted; a grid stretched by 1.0001 is
    // refused but a rotated one is accepted.
    const struct {
        EffectNodeDef def;
        EffectContext context;
        std::optional<Affine> grid;
        std::string message;
    } cases[] = {
        {{"n", "blur", none}, {}, {}, "n: 모르는 효과 종류다: blur"},
        {{"n", "shader:none", none}, {}, {}, "n: 모르는 효과 종류다: shader:none"},
        {{"n", "gaussian_blur", choice},
         {},
         {},
         "n: kernel에 \"box\"은(는) 쓸 수 없다. [\"gaussian\", \"triangle\"] 가운데 하나를 쓴다"},
        {{"n", "gaussian_blur", none}, {.scale = 0}, {}, scale + "0"},
        {{"n", "gaussian_blur", none}, {.scale = -1}, {}, scale + "-1"},
        {{"n", "gaussian_blur", none}, {.scale = 1e-45f}, {}, ""},
        {{"n", "gaussian_blur", none}, {.time = INFINITY}, {}, "시각이 유한하지 않다"},
        {{"n", "texture", none}, {}, Affine::scale(1, 1e-9), grid},
        {{"n", "texture", none}, {}, Affine::scale(1.0001, 1), grid},
        {{"n", "texture", none}, {}, Affine::rotate(1), ""},
        {{"n", "material_mix", none}, {}, {}, "n: 입력 'backdrop'이(가) 필요한데 넘어오지 않았다"},
        {{"n", "gaussian_blur", wide}, {.region = place}, {}, ""},  // numbers are clamped, never refused
    };
    for (const auto& [def, context, grid, message] : cases) EXPECT_EQ(fault_of(def, context, grid), message);
    // A number where a text is expected, and a path where a number is expected. Only the start of
    // the message is compared, which must name the node and the parameter.
    EXPECT_TRUE(fault_of({"n", "gaussian_blur", number}).starts_with("n: kernel"));
    EXPECT_TRUE(fault_of({"n", "gaussian_blur", path}).starts_with("n: blurriness"));

    // The blur reaches 3000 · 2 = 6000 texels to each side, so the 8×6 picture would grow to 8 +
    // 12000 = 12008 by 6 + 12000 = 12006. The wider blur in the table passes because its region
    // limits the output.
    const PropMap blur = {{"blurriness", 3000.0}};
    const std::string too_large = fault_of({"n", "gaussian_blur", blur}, {.scale = 2});
    EXPECT_TRUE(too_large.starts_with("결과가 너무 크다: 12008×12006. 한 변은 ")) << too_large;

    StageGpu& gpu = *test_runtime().gpu;
    // Has 8 bits per channel instead of the half floats that effects work with, so the input is
    // refused before anything is drawn.
    const auto bytes = create_stage_texture(gpu, "test", 4, 4, WGPUTextureFormat_RGBA8Unorm);
    const auto wrong =
        run_effect_plan(test_runtime(), {Picture(*bytes, PixelRepresentation::SrgbPremul8), 0, 0},
                        {"n", "sharpen", none}, {}, {});
    EXPECT_EQ(fmt_effect_error(wrong.error()),
              "입력: 표본 1개인 2D Rgba16Float 텍스처에 TEXTURE_BINDING 용도가 있어야 한다");
}

TEST(RunEffect, DrawsNothingWhereNothingIsSeen) {
    const TestPicture white(place, {1, 1, 1, 1});
    const EffectSettings blur = {{"blurriness", 6.0}};
    // The picture ends at x = 10 and y = 9, far from this region even with the blur added. The
    // result is still a texture, of one texel at the region's origin, because a texture can't be
    // empty.
    const EffectContext elsewhere{.region = PixelRect{100, 50, 20, 20}};
    expect_same(run_effect("gaussian_blur", blur, white, elsewhere), TestPicture({100, 50, 1, 1}), 0,
                "one clear texel");

    // Settings that change nothing return the same texture.
    const EffectTexture input = upload(white);
    // Without properties the blur runs with its default values. same_as then shows that no copy
    // was made.
    const PropMap none;
    const auto same = run_effect_plan(test_runtime(), input, {"n", "gaussian_blur", none}, {}, {});
    ASSERT_TRUE(same);
    EXPECT_TRUE(same->picture.same_as(input.picture));
}

TEST(RunEffect, MayWaitUntilItsPictureIsNeeded) {
    EffectRuntime& runtime = test_runtime();
    // Waiting is tested with the loops on the CPU, whatever device the tests run on. The runtime
    // is shared, so the old value is kept for the end of the test.
    const bool on_cpu = std::exchange(runtime.on_cpu, true);
    const auto run_both = [&](bool may_wait) {
        EffectTexture drawn = upload(colored_disc({3, -5, 60, 50}));
        const EffectContext context{.may_wait = may_wait};
        // The glow reads the result of the shadow. With `may_wait` its input is therefore itself a
        // picture that hasn't been drawn yet.
        for (const char* kind : {"drop_shadow", "glow"})
            drawn = run_effect_plan(runtime, drawn, {kind, kind, {}}, {}, context).value();
        EXPECT_EQ(drawn.picture.waits(), may_wait);
        return drawn;
    };
    // The tolerance is 0: waiting may change when the texels are computed, but not their values.
    expect_same(download(run_both(true)), download(run_both(false)), 0, "drawn late");
    runtime.on_cpu = on_cpu;
}

// Part of a wide circle is computed from the whole circle. Films rely on this count before they draw frames
// side by side.
TEST(RunEffect, CountsWhatAWaitingPictureWillTake) {
    EffectRuntime& runtime = test_runtime();
    const bool on_cpu = std::exchange(runtime.on_cpu, true);
    const std::atomic<uint64_t>& used = runtime.gpu->pool->pixels_in_use;
    const EffectContext context{.region = PixelRect{0, 0, 20, 20}, .may_wait = true};
    PropMap props;
    props["amount"] = 360.0, props["center_x"] = 200.0;
    EffectTexture input = upload(colored_disc({0, 0, 20, 20}));
    // Asking for the input's pixels first puts whatever they take into `before`. The differences
    // measured below then come from the effect alone.
    ASSERT_TRUE(input.picture.pixels(*runtime.gpu));
    const uint64_t before = used;
    EffectTexture drawn = run_effect_plan(runtime, input, {"t", "radial_blur", props}, {}, context).value();
    // The region alone would need 20 · 20 · 8 = 3200 bytes at 8 bytes per texel. Passing 720000
    // shows that the whole circle is counted, and that this happens before the picture is drawn.
    EXPECT_GT(used, before + 300 * 300 * 8);
    download(drawn);
    // Lets go of the last picture that holds the result. Only then must the count be back at its
    // old value.
    drawn = {};
    EXPECT_EQ(used, before);
    runtime.on_cpu = on_cpu;
}

TEST(RunEffect, TellsThatTheDeviceIsGone) {
    // A lost device stays lost, so using the shared runtime here would break the tests that come
    // after.
    const auto runtime = create_effect_runtime(*create_stage_gpu());
    wgpuDeviceForceLoss((*runtime)->gpu->device, WGPUDeviceLostReason_Unknown, "gone");
    const PropMap none;
    const auto result =
        run_effect_plan(**runtime, upload(TestPicture(place)), {"n", "sharpen", none}, {}, {});
    ASSERT_FALSE(result);
    EXPECT_NE(fmt_effect_error(result.error()).find("gone"), std::string::npos);
}

// Returns the first texel of a shader that shows the result of `work` for a number.
TEST(Shaders, RoundToHalfFloats) {
    // Half floats near 1 are 1/1024 apart. The first number lies exactly between two of them and
    // goes to the even one, 1; 1.0015 is about 1.54 steps above 1 and goes to 2 steps. Numbers
    // beyond the range stop at 65504 instead of becoming infinite. The smallest positive half
    // float is about 5.96e-8, so 1e-8 falls to 0 while 3e-8, just over half of it, rounds up.
    const std::pair<float, float> cases[] = {
        {1.00048828125f, 1}, {1.0015f, 1.001953125f}, {1e9f, 65504}, {-1e9f, -65504},
        {1e-8f, 0},          {3e-8f, 5.9604645e-8f},  {65520, 65504}};
    for (const auto& [given, rounded] : cases) {
        const TestPicture white({0, 0, 1, 1}, {1, 1, 1, 1});
        const std::string code = "fn effect(p: vec2f) -> vec4f { return vec4f(P.a * P.b); }";
        // Large numbers are passed as two factors that the shader multiplies again: 1e9 becomes a
        // = 100000 and b = 10000.
        const double b = std::abs(given) > 10000 ? 10000 : 1;
        const TestPicture result = run_effect(
            "material_shader", {{"wgsl", code}, {"a", double(given) / b}, {"b", b}}, white, {}, &white);
        EXPECT_EQ(result.texels[0].x, rounded) << given;
    }
}

TEST(Backdrop, IsSeenFromTheLayer) {
    // Each texel stores its own position in sixteenths, which half floats hold exactly, so a
    // colour tells where on the canvas it was read.
    TestPicture canvas({0, 0, 10, 8});
    for (int y = 0; y < 8; ++y)
        for (int x = 0; x < 10; ++x) canvas(x, y) = {x / 16.f, y / 16.f, 0, 1};
    const EffectTexture given = upload(canvas);
    const auto capture = [&](const PixelRect& region, const Affine& layer_to_canvas) {
        return capture_backdrop(test_runtime(), given.picture, region, layer_to_canvas);
    };
    // The layer's texel (-2, 0) lies on the canvas at (-2 + 3, 0 + 2) = (1, 2), hence 1/16 in x.
    // Texel (2, 3) lies in row 5.
    const TestPicture moved = download(*capture({-2, 0, 5, 4}, Affine::translate({3, 2})));
    EXPECT_EQ(moved.rect, (PixelRect{-2, 0, 5, 4}));
    EXPECT_FLOAT_EQ(moved.at(-2, 0).x, 1 / 16.f);
    EXPECT_FLOAT_EQ(moved.at(2, 3).y, 5 / 16.f);
    // Positions are taken at texel centres: 4.5 · 0.5 = 2.25 on the canvas, which is 1.75 when
    // counted from the centre of texel 0. The value is therefore interpolated between columns 1
    // and 2.
    const TestPicture half = download(*capture({0, 0, 20, 16}, Affine::scale(0.5, 0.5)));
    EXPECT_NEAR(half.at(4, 4).x, 1.75 / 16, 1e-3);
    const TestPicture beyond = download(*capture({20, 0, 2, 2}, {}));
    EXPECT_FLOAT_EQ(beyond.at(20, 0).x, 9 / 16.f) << "the edge goes on";

    // Both the empty width and the flattened transform are reasons to refuse. The message lists
    // all the values that were given.
    EXPECT_EQ(fmt_effect_error(capture({0, 0, 0, 4}, Affine::scale(2, 0)).error()),
              "뒤 그림 요청의 좌표 범위나 변환이 잘못됐다. 원점 [0, 0], 크기 [0, 4], 변환 [2.0, 0.0, 0.0, "
              "0.0, 0.0, 0.0]");
}

// Turns a refusal into its text, so that tests can compare it directly. Without `behind` the
// filter gets no backdrop at all, which differs from a clear one.
Result<TestPicture, std::string> filtered(const SurfaceFilter& filter, const TestPicture& layer,
                                          const TestPicture* behind = nullptr) {
    const auto result = run_surface_filter(test_runtime(), filter, upload(layer),
                                           behind ? std::optional(upload(*behind)) : std::nullopt, {});
    if (!result) return fail(fmt_effect_error(result.error()));
    return download(*result);
}

TEST(SurfaceFilter, InvertsAndRefracts) {
    const TestPicture white(place, {1, 1, 1, 1}), behind(place, {0.25f, 0.5f, 0.75f, 1}), clear(place);
    expect_same(*filtered(InvertFilter{1}, white), TestPicture(place, {0, 0, 0, 1}), 0, "inverted");
    EXPECT_EQ(filtered(InvertFilter{1.5f}, white).error(), "반전 강도 오류");

    // Black at half opacity lets half of the backdrop through: 0.25, 0.5 and 0.75 become 0.125,
    // 0.25 and 0.375, and the result is opaque. The backdrop has a single colour, so bending the
    // view doesn't change it.
    const TestPicture pane(place, {0, 0, 0, 0.5f});
    const TestPicture glass = *filtered(GlassFilter{.depth = 2, .refraction = 1, .gain = 4}, pane, &behind);
    expect_same(glass, TestPicture(place, {0.125f, 0.25f, 0.375f, 1}), 0.001f,
                "what lies behind shows through");
    expect_same(*filtered(GlassFilter{}, clear, &behind), clear, 0, "nothing without a shape");
    EXPECT_EQ(filtered(GlassFilter{}, white).error(), "글래스 배경 누락");
    EXPECT_EQ(filtered(GlassFilter{.depth = 0}, white, &behind).error(), "글래스 표본 범위 오류");
    EXPECT_EQ(filtered(GlassFilter{.gain = NAN}, white, &behind).error(), "글래스 표본 범위 오류");
    // Has the size of the layer but another origin. The backdrop must cover the same place, not
    // just have equal sides.
    const TestPicture elsewhere({0, 0, 8, 6});
    EXPECT_EQ(filtered(GlassFilter{}, white, &elsewhere).error(), "글래스 표본 범위 오류");
}

// Compares with a search through all texels outside.
TEST(DistanceField, LeadsToTheNearestTexelOutside) {
    const PixelRect rect = {0, 0, 40, 30};
    TestPicture shape(rect);
    // A disc and a block that touches the picture's lower edge, so that distances across the edge
    // are tested too.
    const auto inside = [](int x, int y) {
        return std::hypot(x - 22, y - 14) < 11 || (x >= 4 && x < 20 && y >= 20 && y < 30);
    };
    for (int y = 0; y < 30; ++y)
        for (int x = 0; x < 40; ++x) shape(x, y).w = inside(x, y);

    // Building the field only records passes. Picture 0 in them is the first entry of the span
    // given to draw_passes, here the uploaded shape.
    PassContext run;
    const auto image = build_glass_distance_field(run, {0, rect}, 30, 1);
    EXPECT_EQ(run.passes.size(), 7u);
    const EffectTexture given = upload(shape);
    const auto drawn = draw_passes(test_runtime(), run, {&given, 1}, *image);
    ASSERT_TRUE(drawn);
    const TestPicture field = download(*drawn);
    for (int y = 0; y < 30; ++y)
        for (int x = 0; x < 40; ++x) {
            // Texels outside the shape are their own nearest, at distance 0. For the others the
            // search includes a ring of one texel around the picture, which counts as outside:
            // from (10, 29) in the block, (10, 30) is 1 away. Texels beyond the ring could only be
            // farther.
            double nearest = inside(x, y) ? 1000 : 0;
            for (int v = -1; v <= 30; ++v)
                for (int u = -1; u <= 40; ++u)
                    if (u < 0 || v < 0 || u == 40 || v == 30 || !inside(u, v))
                        nearest = std::min(nearest, std::hypot(u - x, v - y));
            // The field stores a vector in x and y, so its length is the distance. It may differ
            // from the exact one by less than a texel.
            EXPECT_NEAR(std::hypot(field.at(x, y).x, field.at(x, y).y), nearest, 0.8) << x << ", " << y;
        }
}

}  // namespace
}  // namespace stage
