// Compares loops with shaders: the same passes must give the same texels.
#include "stage-fx/loops/loops.h"

#include "base/simd.h"
#include "stage-fx/test_pictures.h"

namespace stage {
namespace {

// Draws with shaders, and with the instruction sets of three generations of processors.
void expect_same_on_all(std::string_view kind, const EffectSettings& settings, float tolerance) {
    // The negative corner and the odd width make the loops handle coordinates below 0 and rows
    // that don't fill whole vectors: 61 is three times 16 and 13 more.
    const PixelRect place = {-13, 5, 61, 47};
    // The second disc is the backdrop, which extends past the picture on all sides.
    const TestPicture picture = colored_disc(place), behind = colored_disc({-40, -20, 130, 110});
    // Without a level the shaders draw, and with one the loops, limited to that instruction set.
    const auto draw = [&](std::optional<SimdLevel> level) {
        // The runtime is shared, so its former setting is kept here and put back after drawing.
        const bool on_cpu = std::exchange(test_runtime().on_cpu, level.has_value());
        if (level) limit_simd_level(*level);
        // A time other than 0 moves effects that have a speed. The region leaves 17 texels on the
        // left of the picture and 32 on the right for effects that grow it, and cuts off the rest.
        const EffectContext context{.time = 0.3, .region = PixelRect{-30, -30, 110, 90}};
        TestPicture drawn = run_effect(kind, settings, picture, context, &behind);
        test_runtime().on_cpu = on_cpu;
        // The limit outlasts this call too. It goes back to the highest level used here, not to
        // what was set before.
        limit_simd_level(SimdLevel::Avx512);
        return drawn;
    };
    std::string where(kind);
    // A failure shows the names of the settings but not their values, so both cases of
    // directional_blur have the same description.
    for (const auto& [name, value] : settings) where += ", " + std::string(name);
    // Drawn once and compared with every level, so the shaders are the reference and the levels
    // aren't compared with one another.
    const TestPicture shaded = draw({});
    for (SimdLevel level : {SimdLevel::Basic, SimdLevel::Avx2, SimdLevel::Avx512})
        expect_same(draw(level), shaded, tolerance, where + " at level: " + std::to_string(int(level)));
}

// check_choice accepts only a std::string for a property with choices, so literals are converted
// here.
std::string text(const char* text) {
    return text;
}

TEST(PassLoops, DrawWhatTheShadersDraw) {
    // Cases for one effect differ in settings that change what is drawn, such as texture with and
    // without clip_to_shape.
    const std::pair<std::string_view, EffectSettings> cases[] = {
        {"gaussian_blur", {{"blurriness", 70.0}, {"repeat_edge", true}}},
        {"gaussian_blur", {{"blurriness", 40.0}, {"dimensions", text("vertical")}}},
        {"drop_shadow", {{"distance", 9.3}, {"softness", 20.0}, {"spread", 3.0}}},
        {"drop_shadow", {{"distance", 4.0}, {"silhouette_gain", 2.0}, {"show_behind", false}}},
        {"inner_shadow", {{"distance", 3.0}, {"size", 6.0}, {"spread", 2.0}}},
        {"inner_shadow", {{"blend_mode", text("multiply")}, {"composite", text("over")}}},
        {"inner_glow", {{"size", 12.0}, {"source", text("center")}, {"blend_mode", text("add")}}},
        {"glow", {{"glow_based_on", text("alpha_channel")}, {"composite_original", text("on_top")}}},
        {"glow", {{"glow_threshold", 0.1}, {"composite_original", text("none")}}},
        {"image_adjust", {{"exposure", 0.5}, {"contrast", -0.3}, {"highlights", 0.4}, {"shadows", -0.5}}},
        {"image_adjust", {{"saturation", 0.7}, {"temperature", 0.3}, {"tint", -0.2}}},
        {"directional_blur", {{"direction", 30.0}, {"blur_length", 17.0}}},
        {"directional_blur", {{"direction", 90.0}, {"blur_length", 90.0}}},
        {"radial_blur", {{"amount", 25.0}, {"center_x", 10.0}, {"center_y", 20.0}}},
        {"radial_blur", {{"type", text("zoom")}, {"amount", 60.0}, {"center_x", 30.0}, {"center_y", 5.0}}},
        {"light_rays", {{"radius", 40.0}, {"center_x", 15.0}, {"center_y", 25.0}, {"threshold", 0.1}}},
        {"light_rays", {{"radius", 20.0}, {"transfer_mode", text("screen")}, {"color_from_source", true}}},
        {"light_rays", {{"radius", 20.0}, {"transfer_mode", text("rays_only")}}},
        {"bilateral_blur", {{"radius", 4.0}, {"threshold", 0.3}}},
        {"bilateral_blur", {{"radius", 14.0}, {"threshold", 0.5}}},
        {"brightness_contrast", {{"brightness", 0.1}, {"contrast", 0.5}}},
        {"noise", {{"density", 0.6}, {"size_x", 3.0}, {"size_y", 1.7}, {"noise_type", text("duo")}}},
        {"noise", {{"density", 1.0}, {"noise_type", text("multi")}, {"blend_mode", text("overlay")}}},
        {"texture", {{"radius", 9.0}, {"clip_to_shape", true}}},
        {"texture", {{"radius", 4.0}, {"size_x", 5.0}, {"clip_to_shape", false}}},
        {"mosaic", {{"block_size", 23.0}}},
        {"light_sweep", {{"center_x", 10.0}, {"edge_intensity", 1.0}, {"shape", text("smooth")}}},
        {"light_sweep", {{"center_x", 20.0}, {"width", 30.0}, {"light_reception", text("composite")}}},
        {"wave_warp", {{"amplitude", 7.0}, {"direction", 30.0}, {"repeat_edge", true}}},
        {"wave_refraction", {{"amplitude", 6.0}, {"dispersion", 3.0}, {"roughness", 0.4}}},
        {"wave_refraction", {{"mode", text("radial")}, {"amplitude", 6.0}, {"intensity", 0.5}}},
    };
    for (const auto& [kind, settings] : cases) expect_same_on_all(kind, settings, 0.001f);
    // The modes come from the effect's definition, so a mode added there is tested here too.
    const EffectDef& blended = *find_effect_def("blended_shadow");
    for (std::string_view mode : find_prop_def_in_list(blended.props, "blend_mode")->choices)
        expect_same_on_all(blended.kind, {{"blend_mode", std::string(mode)}, {"opacity", 1.0}}, 0.001f);
    // Presets of kinds without a built-in function are left out, since those are drawn by custom
    // shaders.
    for (const EffectDef& effect : catalogue_effect_defs())
        for (const EffectPreset& preset : effect.presets)
            if (find_builtin_effect(effect.kind)) expect_same_on_all(effect.kind, preset.settings, 0.001f);
}

// The noise uses the last digits of a sine as random numbers. If a driver rounds differently, they differ by
// 0.0026.
TEST(PassLoops, DrawTheSameGradients) {
    // The tolerance leaves room for twice the difference of 0.0026, which is 0.0052.
    for (const char* pattern : {"tide", "mesh", "radial", "linear", "silk", "noise", "conic"})
        expect_same_on_all("liquid_gradient",
                           {{"pattern", text(pattern)},
                            {"ripple", 0.2},
                            {"phase", 40.0},
                            {"gradient_angle", 20.0},
                            {"influence", 0.5}},
                           0.006f);
}

}  // namespace
}  // namespace stage
