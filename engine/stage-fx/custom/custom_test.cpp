/*
 * Registers custom effects in the shared test runtime, runs them on small pictures and compares
 * pixels, messages and the runtime's own records. The runtime outlives a single test, so effects
 * stay registered from one to the next; tests that refuse or break a shader therefore mostly use
 * IDs of their own. The first part covers checking, packing, replacing, remembering refusals and
 * dropping old effects. The second runs the built-in materials and the one that takes its WGSL
 * from a setting.
 */
#include "stage-fx/custom/custom.h"

#include <gtest/gtest.h>

#include "stage-fx/custom/wrap.h"
#include "stage-fx/shared/materials.h"
#include "stage-fx/siphash.h"
#include "stage-fx/test_pictures.h"

namespace stage {
namespace {

// A valid manifest with a number, a colour and a choice, which the tests alter one piece at a
// time. The shader sees `mix.amount` as `P.mix_amount`, and a choice as its index, so the default
// "b" multiplies by 1.
CustomEffectManifest tint_manifest() {
    return {.id = "tint",
            .props = {{.name = "mix.amount", .default_value = 0.5, .range = PropRange{0, 1}},
                      {.name = "tone", .kind = ValueKind::Color, .default_value = Rgba{1, 0.5, 0, 0.5}},
                      {.name = "mode",
                       .kind = ValueKind::Text,
                       .default_value = std::string("b"),
                       .choices = {"a", "b"}}},
            .code = "fn effect(p: vec2f) -> vec4f { return mix(src(p), P.tone * P.mode, P.mix_amount); }"};
}

// Empty if the manifest was accepted, in which case the effect is now registered and can be run by
// its kind.
std::string fault(const CustomEffectManifest& manifest) {
    const auto registered = register_custom_effect(test_runtime(), manifest);
    return registered ? "" : fmt_effect_error(registered.error());
}

TEST(CustomEffect, RunsWithItsParameters) {
    ASSERT_EQ(fault(tint_manifest()), "");
    // The place starts away from the origin, on one axis below zero, so positions that wrongly
    // count from the picture's corner could show.
    const PixelRect place = {3, -2, 4, 4};
    const TestPicture result = run_effect("shader:tint", {}, TestPicture(place, {0.5f, 0.5f, 0.5f, 1}));
    // Half of the picture, plus half of the colour in linear light times its alpha.
    const TestPicture expected(place, {0.5f, 0.25f + 0.0535f, 0.25f, 0.75f});
    expect_same(result, expected, 0.001f, "tint");
}

TEST(CustomEffect, PacksColorsFirst) {
    const auto effect = register_custom_effect(test_runtime(), tint_manifest());
    ASSERT_TRUE(effect);
    // Values follow the order of the manifest, whereas the block starts with the colour: floats 0
    // to 3 are the colour, 4 is the amount and 5 the index of "b". The amount differs from its
    // default of 0.5, so a packed default would be noticed.
    EffectParams params{.def = &(*effect)->def, .values = {0.25, Rgba{1, 0.5, 0, 0.5}, std::string("b")}};
    const std::vector<std::byte> block = pack_custom_params(params);
    ASSERT_EQ(block.size(), 28u);
    float values[7];
    std::memcpy(values, block.data(), sizeof(values));
    EXPECT_FLOAT_EQ(values[0], 0.5f);
    // Green 0.5 is about 0.21404 in linear light, and times the alpha of 0.5 that makes 0.10702.
    EXPECT_NEAR(values[1], 0.10702, 1e-5);
    EXPECT_FLOAT_EQ(values[3], 0.5f);
    EXPECT_FLOAT_EQ(values[4], 0.25f);
    EXPECT_FLOAT_EQ(values[5], 1);
}

TEST(CustomEffect, IsRefusedWithItsReason) {
    // Starts from a valid manifest each time, so only the change can be at fault. The separate ID
    // leaves "tint" alone and lets the end of the test check that nothing was registered.
    const auto with = [](auto change) {
        CustomEffectManifest manifest = tint_manifest();
        manifest.id = "refused";
        change(manifest);
        return fault(manifest);
    };
    const std::string refused = "셰이더를 받을 수 없다: ";
    EXPECT_EQ(with([](auto& m) { m.id = ""; }), refused + "id: ID가 비어 있다");
    EXPECT_EQ(with([](auto& m) { m.code.resize(65537, ' '); }),
              refused + "조각이 65537바이트다. 65536바이트까지 받는다");
    EXPECT_EQ(with([](auto& m) { m.outset = 2048.5; }), refused + "outset은 0~2048이어야 한다: 2048.5");
    EXPECT_EQ(with([](auto& m) { m.outset = NAN; }), refused + "outset은 0~2048이어야 한다: NaN");
    // The 30 added properties have no names, but the count is checked before any single property.
    EXPECT_EQ(with([](auto& m) { m.props.resize(33); }), refused + "속성은 32개까지다");
    // Collides with the first property, whose dot becomes an underscore in the shader.
    EXPECT_EQ(with([](auto& m) { m.props[1].name = "mix_amount"; }),
              refused + "mix_amount: 같은 이름의 속성이 두 번 있다");
    EXPECT_EQ(with([](auto& m) { m.props[1].choices = {"a"}; }), refused + "tone: 선택지는 글 속성에만 쓴다");
    EXPECT_EQ(with([](auto& m) { m.props[2].choices = {}; }),
              refused + "mode: 글 속성은 선택지(choices)가 있어야 한다");
    EXPECT_EQ(with([](auto& m) { m.props[2].choices = {"a"}; }), refused + "mode: 기본값이 선택지에 없다");
    EXPECT_EQ(with([](auto& m) {
                  m.props[0].range = PropRange{1, 0};
              }),
              refused + "mix.amount: 범위가 틀렸다(1~0)");
    // The manifest doesn't ask for a backdrop, so the call is refused. Only the start of the
    // message is compared, which leaves the wording after it open.
    EXPECT_EQ(with([](auto& m) {
                  m.code = "fn effect(p: vec2f) -> vec4f { return backdrop(p); }";
              }).substr(0, refused.size()),
              refused);
    EXPECT_EQ(find_custom_effect(test_runtime(), "refused"), nullptr);
}

TEST(CustomEffect, ReplacesAnEarlierOneOnlyWhenItWorks) {
    EffectRuntime& runtime = test_runtime();
    const auto first = register_custom_effect(runtime, tint_manifest());
    // Compares pointers, not contents: the second call must return the very same record.
    EXPECT_EQ(*register_custom_effect(runtime, tint_manifest()), *first) << "the same manifest costs nothing";
    CustomEffectManifest broken = tint_manifest();
    broken.code = "fn effect(p: vec2f) -> vec4f { return nothing; }";
    EXPECT_FALSE(register_custom_effect(runtime, broken));
    EXPECT_EQ(find_custom_effect(runtime, "tint"), *first);
    // The failed attempt used the same kind, so this shows that the earlier effect can still be
    // drawn after it.
    run_effect("shader:tint", {}, TestPicture({0, 0, 2, 2}));

    CustomEffectManifest other = tint_manifest();
    other.outset = 10;
    const auto second = register_custom_effect(runtime, other);
    EXPECT_NE(*second, *first);
    // An outset of 10 at scale 2 adds 20 on each side: 100 by 50 becomes 140 by 90 and starts at
    // -20.
    EXPECT_EQ(plan_custom_effect(**second, {0, 0, 100, 50}, {.scale = 2})->output,
              (PixelRect{-20, -20, 140, 90}));
}

// Agents' edits and frames ask for the same wrong shader again and again.
TEST(CustomEffect, WrongTextIsCompiledOnce) {
    EffectRuntime& runtime = test_runtime();
    CustomEffectManifest broken = tint_manifest();
    broken.id = "broken";
    broken.code = "fn effect(p: vec2f) -> vec4f { return nothing; }";
    EXPECT_NE(fault(broken), "");
    // Marks the remembered fault. If the next attempt reports "kept", the answer came from memory
    // and not from another compilation.
    runtime.refused.at("shader:broken").fault = EffectError::Shader{"kept"};
    EXPECT_EQ(fault(broken), "셰이더를 받을 수 없다: kept");
    // The ID is the same but the text isn't, so the remembered fault must not be used.
    broken.code = "fn effect(p: vec2f) -> vec4f { return nobody; }";
    EXPECT_NE(fault(broken), "셰이더를 받을 수 없다: kept");
    // A correct text is accepted although a refusal is still remembered for this ID.
    broken.code = "fn effect(p: vec2f) -> vec4f { return src(p); }";
    EXPECT_EQ(fault(broken), "");
}

// Every edit of a shader's text makes a new effect; only the latest ones are kept.
TEST(CustomEffect, OldOnesAreDropped) {
    EffectRuntime& runtime = test_runtime();
    // Six more than are kept. Effects left by other tests are older and go first, then the
    // earliest of these.
    for (int i = 0; i < 70; ++i) {
        CustomEffectManifest manifest = tint_manifest();
        manifest.id = "edit-" + std::to_string(i);
        ASSERT_EQ(fault(manifest), "");
    }
    EXPECT_EQ(runtime.custom.size(), 64u);
    EXPECT_EQ(find_custom_effect(runtime, "edit-0"), nullptr);
    EXPECT_TRUE(find_custom_effect(runtime, "edit-69"));
    // Dropping an effect must also release its shader module. The allowance of 32 leaves room for
    // modules that belong to no custom effect.
    EXPECT_LE(runtime.modules.size(), runtime.custom.size() + 32);
}

TEST(Materials, RunOverAPictureBehind) {
    const PixelRect place = {0, 0, 60, 40};
    const TestPicture layer(place, {0.2f, 0.4f, 0.6f, 1}), behind(place, {0.8f, 0.6f, 0.4f, 1});
    // Half of each picture.
    expect_same(run_effect("material_mix", {}, layer, {}, &behind), TestPicture(place, {0.5f, 0.5f, 0.5f, 1}),
                0.001f, "mix");
    // Samples the middle of the picture, with the factor at 1 so that the operation isn't blended
    // with anything.
    const auto mixed = [&](std::string_view operation) {
        return run_effect("material_mix", {{"operation", std::string(operation)}, {"factor", 1.0}}, layer, {},
                          &behind)
            .at(30, 20);
    };
    // Red is 0.2 in the layer and 0.8 behind it: the product is 0.16, and screen gives 1 - 0.8 *
    // 0.2 = 0.84. Blue is 0.6 - 0.4 = 0.2, so the picture behind is subtracted from the layer.
    EXPECT_NEAR(mixed("multiply").x, 0.16, 0.001);
    EXPECT_NEAR(mixed("screen").x, 0.84, 0.001);
    EXPECT_NEAR(mixed("subtract").z, 0.2, 0.001);
    EXPECT_NEAR(mixed("normal_map").z, 1, 0.001);

    // There is nothing beyond the borders of a smaller picture.
    const TestPicture small({10, 10, 8, 8}, {0.8f, 0.6f, 0.4f, 1});
    const EffectSettings over = {{"operation", std::string("over")}, {"factor", 1.0}};
    // Only the 8 by 8 pixels that the small picture covers change; everywhere else the layer must
    // come through as it was.
    TestPicture expected = layer;
    for (int y = 10; y < 18; ++y)
        for (int x = 10; x < 18; ++x) expected(x, y) = small.at(x, y);
    expect_same(run_effect("material_mix", over, layer, {}, &small), expected, 0.001f, "a small one");

    for (std::string_view surface : {"alpha", "sphere", "panel"}) {
        const TestPicture glass =
            run_effect("liquid_glass", {{"surface", std::string(surface)}}, layer, {}, &behind);
        // The layer's own red is 0.2, so a value near 0.8 can only come from behind. The wide
        // tolerance leaves room for the shading of the glass.
        EXPECT_NEAR(glass.at(30, 20).x, 0.8, 0.06) << surface << ": glass shows what lies behind it";
    }
    for (std::string_view pattern : {"tide", "mesh", "radial", "linear", "silk", "noise", "conic"}) {
        const TestPicture gradient =
            run_effect("liquid_gradient", {{"pattern", std::string(pattern)}}, layer);
        EXPECT_FLOAT_EQ(gradient.at(30, 20).w, 1) << pattern;
    }
}

TEST(Materials, TheSeaLooksTheSameInBothWorkingSpaces) {
    // White with full alpha has the same numbers in both spaces, so a single upload can be
    // labelled as either.
    const EffectTexture white = upload(TestPicture({0, 0, 40, 60}, {1, 1, 1, 1}));
    const PropMap props;
    const auto draw = [&](PixelRepresentation space) {
        EffectTexture input = white;
        input.picture = Picture(*white.picture.texture(*test_runtime().gpu), space);
        const auto drawn = run_effect_plan(test_runtime(), input, {"sea", "liquid_gradient", props}, {}, {});
        EXPECT_TRUE(drawn);
        return download(*drawn);
    };
    const TestPicture linear = draw(PixelRepresentation::LinearPremul16F);
    TestPicture gamma = draw(PixelRepresentation::SrgbPremul16F);
    // Brings the gamma result into linear light before comparing. Alpha is left alone because it
    // has no gamma curve, and converting premultiplied colours directly is exact only for opaque
    // pixels.
    for (Vec4& c : gamma.texels)
        c = {float(srgb_to_linear(c.x)), float(srgb_to_linear(c.y)), float(srgb_to_linear(c.z)), c.w};
    expect_same(gamma, linear, 0.004f, "sea");
}

TEST(Materials, UsersWriteTheirOwn) {
    const PixelRect place = {0, 0, 4, 4};
    const TestPicture layer(place, {0, 0, 0, 1});
    const std::string code = "fn effect(p: vec2f) -> vec4f { return vec4f(P.a, 0.0, 0.0, 1.0); }";
    // `a` is a property of the user's shader and reaches it as `P.a`.
    const EffectSettings settings = {{"wgsl", code}, {"a", 0.75}};
    const TestPicture result = run_effect("material_shader", settings, layer, {}, &layer);
    expect_same(result, TestPicture(place, {0.75f, 0, 0, 1}), 0, "red");
    // The ID comes from a hash of the text, so the same text leads to the same effect, and an
    // edited one to a new effect.
    EXPECT_TRUE(find_custom_effect(test_runtime(), "user-" + std::to_string(text_hash(code))));
    EXPECT_FLOAT_EQ(run_effect("material_shader", {}, layer, {}, &layer).at(0, 0).w, 1);
    // Pins the hash to a fixed value, since a different result would change the IDs of all shaders
    // written this way.
    EXPECT_EQ(text_hash("a"), 8186225505942432243u);
}

}  // namespace
}  // namespace stage
