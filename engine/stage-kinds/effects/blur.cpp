// Effects that blur and sharpen.
#include "stage-kinds/effects/tables.h"

namespace stage {

using namespace parameters;

// clang-format off: one row a line.
std::vector<EffectDef> blur_effects() {
    // Settings list only what differs from the defaults, so "logo-r6-three" gives just the radius
    // and takes its 3 iterations from the default. Changing a default therefore also changes
    // presets and neutral settings that leave it out. An empty neutral setting, as in
    // channel_blur, says that the defaults already change nothing. That holds only while all its
    // radii default to 0. radial_blur starts at an amount of 10, so its neutral settings must
    // state 0. Names in settings must match the effect's own parameters. The order of entries is
    // free, since the catalogue gets sorted later.
    return {
        {
            .kind = "bilateral_blur",
            .category = EffectCategory::Blur,
            .summary = "가장자리는 살리고 고른 면만 흐린다",
            .props =
                {
                    number("radius", 5, Pixels, 0, 500),
                    number("threshold", 0, Ratio, 0, 1),
                },
            .presets =
                {
                    {"photo-5-low", {{"radius", 5.0}, {"threshold", 0.1}}, Photo},
                    {"photo-12-high", {{"radius", 12.0}, {"threshold", 0.5}}, Photo},
                    {"logo-8", {{"radius", 8.0}, {"threshold", 0.2}}, Logo},
                },
            .neutral_settings = {{{"threshold", 0.0}}, {{"radius", 0.0}, {"threshold", 0.5}}},
        },
        {
            .kind = "box_blur",
            .category = EffectCategory::Blur,
            .summary = "상자 흐림. 반복할수록 가우시안에 가깝다",
            .props =
                {
                    number("blur_radius", 0, Pixels, 0, 3000),
                    number("iterations", 3, None, 1, 50),
                    choice("dimensions", one_of<"both", "horizontal", "vertical">),
                    flag("repeat_edge"),
                },
            .presets =
                {
                    {"logo-r4-once", {{"blur_radius", 4.0}, {"iterations", 1.0}}, Logo},
                    {"logo-r6-three", {{"blur_radius", 6.0}}, Logo},
                    {"photo-r30-vertical",
                     {{"blur_radius", 30.0}, {"iterations", 2.0}, {"dimensions", "vertical"}},
                     Photo},
                    {"photo-repeat-edge-5", {{"blur_radius", 5.5}, {"repeat_edge", true}}, Photo},
                },
            .neutral_settings = {{{"blur_radius", 0.0}}, {{"blur_radius", 0.0}, {"iterations", 9.0}}},
        },
        {
            .kind = "channel_blur",
            .category = EffectCategory::Blur,
            .summary = "빨강, 초록, 파랑, 알파를 따로 흐린다",
            .props =
                {
                    number("red_blurriness", 0, Pixels, 0, 3000),
                    number("green_blurriness", 0, Pixels, 0, 3000),
                    number("blue_blurriness", 0, Pixels, 0, 3000),
                    number("alpha_blurriness", 0, Pixels, 0, 3000),
                    choice("dimensions", one_of<"both", "horizontal", "vertical">),
                    flag("repeat_edge"),
                },
            .presets =
                {
                    {"logo-red-alpha", {{"red_blurriness", 12.0}, {"alpha_blurriness", 6.0}}, Logo},
                    {"logo-blue-only", {{"blue_blurriness", 15.0}}, Logo},
                    {"photo-rgb-split",
                     {{"red_blurriness", 2.0},
                      {"green_blurriness", 8.0},
                      {"blue_blurriness", 20.0},
                      {"repeat_edge", true}},
                     Photo},
                },
            .neutral_settings = {{}, {{"dimensions", "vertical"}}},
        },
        {
            .kind = "cross_blur",
            .category = EffectCategory::Blur,
            .summary = "가로 흐림과 세로 흐림을 따로 만들어 합친다(십자 모양)",
            .props =
                {
                    number("radius_x", 0, Pixels, 0, 3000),
                    number("radius_y", 0, Pixels, 0, 3000),
                    choice("transfer_mode", one_of<"none", "add", "screen">),
                    flag("repeat_edge"),
                },
            .presets =
                {
                    {"glyph-none-20-8", {{"radius_x", 20.0}, {"radius_y", 8.0}}, Glyph},
                    {"logo-add-15", {{"radius_x", 15.0}, {"radius_y", 15.0}, {"transfer_mode", "add"}}, Logo},
                    {"photo-repeat-edge-12",
                     {{"radius_x", 12.0}, {"radius_y", 4.0}, {"repeat_edge", true}},
                     Photo},
                },
            .neutral_settings = {{}, {{"repeat_edge", true}}},
        },
        {
            .kind = "directional_blur",
            .category = EffectCategory::Blur,
            .summary = "지정한 전체 길이의 절반씩 앞뒤로 흐린다",
            .props =
                {
                    number("direction", 0, Degrees, -36000, 36000),
                    number("blur_length", 0, Pixels, 0, 4000),
                },
            .presets =
                {
                    {"logo-horizontal-10", {{"direction", 90.0}, {"blur_length", 10.0}}, Logo},
                    {"logo-diagonal-30", {{"direction", 45.0}, {"blur_length", 30.0}}, Logo},
                    {"photo-vertical-6", {{"blur_length", 6.0}}, Photo},
                },
            .neutral_settings = {{{"blur_length", 0.0}, {"direction", 30.0}}},
        },
        {
            .kind = "gaussian_blur",
            .category = EffectCategory::Blur,
            .summary = "가우시안 흐림. 큰 반경도 빠르다",
            .props =
                {
                    number("blurriness", 0, Pixels, 0, 3000),
                    choice("dimensions", one_of<"both", "horizontal", "vertical">),
                    flag("repeat_edge"),
                    choice("kernel", one_of<"gaussian", "triangle">),
                },
            .presets =
                {
                    {"logo-6", {{"blurriness", 6.0}}, Logo},
                    {"logo-60", {{"blurriness", 60.0}}, Logo},
                    {"photo-horizontal-15", {{"blurriness", 15.0}, {"dimensions", "horizontal"}}, Photo},
                    {"photo-repeat-edge-12", {{"blurriness", 12.0}, {"repeat_edge", true}}, Photo},
                    {"logo-figma-triangle-10", {{"blurriness", 10.0}, {"kernel", "triangle"}}, Logo},
                },
            .neutral_settings = {{{"blurriness", 0.0}}},
        },
        {
            .kind = "progressive_blur",
            .category = EffectCategory::Blur,
            .summary = "피그마 점진 흐림. 두 점 사이에서 흐림 반경이 바뀐다",
            .props =
                {
                    number("start_radius", 0, Pixels, 0, 3000),
                    number("end_radius", 0, Pixels, 0, 3000),
                    number("start_x", 0, Pixels, -1e6, 1e6),
                    number("start_y", 0, Pixels, -1e6, 1e6),
                    number("end_x", 0, Pixels, -1e6, 1e6),
                    number("end_y", 100, Pixels, -1e6, 1e6),
                    choice("edge", one_of<"transparent", "clamp", "mirror">),
                },
            .presets =
                {
                    {"logo-top-down-12",
                     {{"start_radius", 0.0}, {"end_radius", 12.0}, {"start_y", 20.0}, {"end_y", 80.0}},
                     Logo},
                    {"photo-diagonal-mirror",
                     {{"start_radius", 10.0},
                      {"end_radius", 1.0},
                      {"start_x", 0.0},
                      {"start_y", 0.0},
                      {"end_x", 128.0},
                      {"end_y", 96.0},
                      {"edge", "mirror"}},
                     Photo},
                    {"glyph-wide-40",
                     {{"start_radius", 2.0},
                      {"end_radius", 40.0},
                      {"start_x", 30.0},
                      {"end_x", 100.0},
                      {"end_y", 0.0}},
                     Glyph},
                },
            .neutral_settings = {{}},
        },
        {
            .kind = "radial_blur",
            .category = EffectCategory::Blur,
            .summary = "중심을 둘레로 돌리거나(spin) 중심 쪽으로 끌어(zoom) 흐린다",
            .props =
                {
                    number("amount", 10, None, 0, 360),
                    number("center_x", 0, Pixels, -100000, 100000),
                    number("center_y", 0, Pixels, -100000, 100000),
                    choice("type", one_of<"spin", "zoom">),
                },
            .presets =
                {
                    {"logo-spin-20", {{"amount", 20.0}, {"center_x", 64.0}, {"center_y", 48.0}}, Logo},
                    {"logo-zoom-40",
                     {{"amount", 40.0}, {"center_x", 64.0}, {"center_y", 48.0}, {"type", "zoom"}},
                     Logo},
                    {"photo-spin-corner-8", {{"amount", 8.0}, {"center_x", 20.0}, {"center_y", 20.0}}, Photo},
                    {"photo-zoom-15",
                     {{"amount", 15.0}, {"center_x", 80.0}, {"center_y", 40.0}, {"type", "zoom"}},
                     Photo},
                },
            .neutral_settings = {{{"amount", 0.0}}, {{"amount", 0.0}, {"type", "zoom"}}},
        },
        {
            .kind = "sharpen",
            .category = EffectCategory::Color,
            .summary = "이웃과의 차이를 키워 선명하게 한다",
            .props =
                {
                    number("sharpen_amount", 0, Ratio, 0, 5),
                },
            .presets =
                {
                    {"photo-half", {{"sharpen_amount", 0.5}}, Photo},
                    {"photo-strong", {{"sharpen_amount", 2.0}}, Photo},
                    {"logo-one", {{"sharpen_amount", 1.0}}, Logo},
                },
            .neutral_settings = {{}},
        },
        {
            .kind = "unsharp_mask",
            .category = EffectCategory::Color,
            .summary = "흐린 그림과의 차이를 더해 선명하게 한다",
            .props =
                {
                    number("amount", 0.5, Ratio, 0, 5),
                    number("radius", 1, Pixels, 0, 500),
                    number("threshold", 0, Ratio, 0, 1),
                },
            .presets =
                {
                    {"photo-default", {{"amount", 1.0}}, Photo},
                    {"photo-wide-strong", {{"amount", 1.5}, {"radius", 4.0}}, Photo},
                    {"photo-threshold", {{"amount", 1.5}, {"radius", 4.0}, {"threshold", 0.2}}, Photo},
                    {"logo-radius-3", {{"amount", 2.0}, {"radius", 3.0}}, Logo},
                },
            .neutral_settings = {{{"amount", 0.0}}, {{"radius", 0.0}}},
        },
    };
}
// clang-format on

}  // namespace stage
