// Loops and shaders are each other's test: the same passes must give the same texels.
#include "stage-fx/loops/loops.h"

#include "stage-fx/test_pictures.h"

namespace stage {
namespace {

using Cases = std::vector<std::pair<std::string_view, EffectSettings>>;

// The work done by shaders, and by processors of three ages.
void expect_same_on_all(const Cases& cases, const TestPicture& picture, float tolerance) {
    for (const auto& [kind, settings] : cases) {
        const auto draw = [&](int lanes) {
            const bool on_cpu = std::exchange(test_runtime().on_cpu, lanes > 0);
            pass_loop_lanes = lanes;
            TestPicture drawn = run_effect(kind, settings, picture, {.region = PixelRect{-30, -30, 110, 90}});
            test_runtime().on_cpu = on_cpu;
            pass_loop_lanes = 16;
            return drawn;
        };
        const TestPicture shaded = draw(0);
        for (int lanes : {4, 8, 16}) {
            std::string where = std::string(kind) + ", lanes " + std::to_string(lanes);
            for (const auto& [name, value] : settings) where += ", " + std::string(name);
            expect_same(draw(lanes), shaded, tolerance, where);
        }
    }
}

std::string text(const char* text) {
    return text;
}

TEST(PassLoops, DrawWhatTheShadersDraw) {
    const Cases cases = {
        {"gaussian_blur", {{"blurriness", 5.0}}},
        {"gaussian_blur", {{"blurriness", 70.0}, {"repeat_edge", true}}},
        {"gaussian_blur", {{"blurriness", 40.0}, {"dimensions", text("vertical")}}},
        {"box_blur", {{"blur_radius", 17.5}, {"repeat_edge", true}}},
        {"drop_shadow", {{"distance", 9.3}, {"softness", 20.0}, {"spread", 3.0}}},
        {"drop_shadow", {{"distance", 4.0}, {"silhouette_gain", 2.0}, {"show_behind", false}}},
        {"inner_shadow", {{"distance", 3.0}, {"size", 6.0}, {"spread", 2.0}}},
        {"inner_shadow", {{"blend_mode", text("multiply")}, {"composite", text("over")}}},
        {"inner_glow", {{"size", 12.0}, {"source", text("center")}, {"blend_mode", text("add")}}},
        {"outer_glow", {{"size", 30.0}, {"spread", 0.3}}},
        {"glow", {{"glow_radius", 9.0}, {"glow_threshold", 0.3}}},
        {"glow", {{"glow_operation", text("screen")}, {"glow_colors", text("a_and_b_colors")}}},
        {"glow", {{"glow_based_on", text("alpha_channel")}, {"composite_original", text("on_top")}}},
        {"glow", {{"glow_threshold", 0.1}, {"composite_original", text("none")}}},
    };
    expect_same_on_all(cases, colored_disc({-13, 5, 61, 47}), 0.001f);
}

TEST(PassLoops, DrawTheSameGradients) {
    Cases cases;
    for (const char* pattern : {"tide", "mesh", "radial", "linear", "silk", "noise", "conic"})
        cases.push_back({"liquid_gradient",
                         {{"pattern", text(pattern)},
                          {"ripple", 0.2},
                          {"phase", 40.0},
                          {"gradient_angle", 20.0},
                          {"influence", 0.5}}});
    expect_same_on_all(cases, colored_disc({-13, 5, 61, 47}), 0.002f);
}

}  // namespace
}  // namespace stage
