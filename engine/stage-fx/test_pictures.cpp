/*
 * Makes small pictures, moves them to and from the GPU, and applies effects to them in two ways.
 * `run_effect` uploads its input, runs the whole plan on the shared device and downloads the
 * result. The functions on paper stop after planning or recording and need no device. Both ways
 * start from the same list of settings.
 */
#include "stage-fx/test_pictures.h"

#include <cmath>

#include "stage-gpu/readback.h"
#include "stage-gpu/upload.h"

namespace stage {
namespace {

PropMap props_of(const EffectSettings& settings) {
    PropMap props;
    for (const auto& [name, value] : settings) props[name] = value;
    return props;
}

// The definition is dereferenced at once, so `kind` must name a known effect. Settings that aren't
// given are filled in by the evaluation.
EffectParams evaluate(std::string_view kind, const EffectSettings& settings) {
    auto params = evaluate_effect_params(*find_effect_def(kind), "test", props_of(settings));
    EXPECT_TRUE(params) << fmt_effect_error(params.error());
    return *params;
}

}  // namespace

Vec4 TestPicture::at(int x, int y) const {
    // The right and bottom edges are exclusive: a picture at x = 5 with a width of 3 holds columns
    // 5 to 7.
    if (x < rect.x || y < rect.y || x >= rect.right() || y >= rect.bottom()) return {};
    return texels[size_t(y - rect.y) * rect.width + (x - rect.x)];
}

// Distances count from the picture's own corner, so moving `rect` doesn't change the texels. In a
// picture of 40×40 the radius is 16: alpha is 1 up to 12 texels from the centre, 0.5 at 14 and 0
// from 16 on.
TestPicture colored_disc(PixelRect rect) {
    TestPicture picture(rect);
    const float cx = rect.width / 2.f, cy = rect.height / 2.f, radius = std::min(cx, cy) * 0.8f;
    for (uint32_t y = 0; y < rect.height; ++y)
        for (uint32_t x = 0; x < rect.width; ++x) {
            const float away = std::hypot(x + 0.5f - cx, y + 0.5f - cy);
            const float a = std::clamp((radius - away) / 4, 0.f, 1.f);
            const float u = float(x) / rect.width, v = float(y) / rect.height;
            picture.texels[y * rect.width + x] = {u * a, v * a, (1 - u) * 0.7f * a, a};
        }
    return picture;
}

EffectRuntime& test_runtime() {
    // Created on first use. If that throws, the static stays uninitialised and the next call tries
    // again.
    static const std::shared_ptr<EffectRuntime> runtime = [] {
        auto gpu = create_stage_gpu();
        if (!gpu) throw std::runtime_error(fmt_gpu_error(gpu.error()));
        return create_effect_runtime(*gpu).value();
    }();
    return *runtime;
}

EffectTexture upload(const TestPicture& picture) {
    StageGpu& gpu = *test_runtime().gpu;
    auto texture = create_stage_texture(gpu, "test", picture.rect.width, picture.rect.height);
    // Four halves for each texel, row after row without gaps. Floats are rounded here, so a
    // picture that comes back can differ slightly from what was sent.
    std::vector<_Float16> halves;
    for (const Vec4& c : picture.texels)
        halves.insert(halves.end(), {_Float16(c.x), _Float16(c.y), _Float16(c.z), _Float16(c.w)});
    write_texture(gpu, **texture, reinterpret_cast<const uint8_t*>(halves.data()));
    return {Picture(*texture, PixelRepresentation::LinearPremul16F), picture.rect.x, picture.rect.y};
}

TestPicture download(const EffectTexture& texture) {
    TestPicture picture(texture.rect());
    const auto bytes = texture.picture.pixels(*test_runtime().gpu);
    EXPECT_TRUE(bytes);
    const auto* halves = reinterpret_cast<const _Float16*>(bytes->get());
    for (Vec4& c : picture.texels) {
        c = {float(halves[0]), float(halves[1]), float(halves[2]), float(halves[3])};
        halves += 4;
    }
    return picture;
}

TestPicture run_effect(std::string_view kind, const EffectSettings& settings, const TestPicture& input,
                       const EffectContext& context, const TestPicture* backdrop) {
    const PropMap props = props_of(settings);
    EffectInputs inputs;
    // Without a backdrop the input stays unset, so an effect that needs one can be tested for its
    // refusal.
    if (backdrop) inputs.backdrop = upload(*backdrop);
    const auto result =
        run_effect_plan(test_runtime(), upload(input), {"test", std::string(kind), props}, inputs, context);
    EXPECT_TRUE(result) << kind << ": " << fmt_effect_error(result.error());
    // After a failure the test goes on with the unchanged input, and the expectation above has
    // already recorded the error.
    return result ? download(*result) : input;
}

Result<EffectPlan, EffectError> plan_on_paper(std::string_view kind, const EffectSettings& settings,
                                              const PixelRect& input, const EffectContext& context) {
    return find_builtin_effect(kind)->plan(evaluate(kind, settings), input, context);
}

PassContext record_on_paper(std::string_view kind, const EffectSettings& settings, const PixelRect& input,
                            const EffectContext& context) {
    const EffectParams params = evaluate(kind, settings);
    const auto plan = find_builtin_effect(kind)->plan(params, input, context);
    EXPECT_TRUE(plan) << fmt_effect_error(plan.error());
    PassContext run{.context = context, .node = "test"};
    // The numbers stand for textures that don't exist: 0 is the input, 1 the backdrop and 2 the
    // picture named "source". `given` has to match these three. If the plan asks for no backdrop,
    // the input's rectangle takes its place.
    run.backdrop = PassImage{1, plan->backdrop.value_or(input)};
    run.pictures = {{"source", {2, input}}};
    run.given = 3;
    const auto result = find_builtin_effect(kind)->record(run, {0, input}, params, *plan);
    EXPECT_TRUE(result) << fmt_effect_error(result.error());
    // Recording must end with exactly the rectangle that the plan promised.
    EXPECT_EQ(result->rect, plan->output);
    return run;
}

void expect_same(const TestPicture& a, const TestPicture& b, float tolerance, const std::string& where) {
    // A failed assertion leaves only this function, so the calling test continues. The size has to
    // agree first, because one index is used for both pictures below.
    ASSERT_EQ(a.rect, b.rect) << where;
    for (size_t i = 0; i < a.texels.size(); ++i) {
        const Vec4 p = a.texels[i], q = b.texels[i];
        const float off =
            std::max({std::abs(p.x - q.x), std::abs(p.y - q.y), std::abs(p.z - q.z), std::abs(p.w - q.w)});
        // Stops at the first texel that is too far off. The position in the message counts from
        // the picture's corner, not on the grid.
        ASSERT_LE(off, tolerance) << where << " at " << i % a.rect.width << ", " << i / a.rect.width << ": "
                                  << p.x << " " << p.y << " " << p.z << " " << p.w << " against " << q.x
                                  << " " << q.y << " " << q.z << " " << q.w;
    }
}

}  // namespace stage
