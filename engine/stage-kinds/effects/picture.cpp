// Effects that change colours, distort, draw noise and blocks, and the frosted glass.
#include "stage-kinds/effects/tables.h"

namespace stage {

using namespace parameters;

// clang-format off: one row a line.
std::vector<EffectDef> picture_effects() {
    // A preset's values after its settings go by position: subject, backdrop, frame, time.
    // "diagonal" in wave_warp must therefore write out Nothing to reach frame 6 and time 0.2.
    // Presets of backdrop_blur name a backdrop because the effect shows the picture behind the
    // layer. Its neutral setting is a tint of 1, not a blurriness of 0, which would still draw
    // that picture, only sharp. wave_refraction stays neutral only with both amplitude and
    // dispersion at 0. The seed's limit is 2^24 - 1 and that of seed_high 2^8 - 1, so together
    // they span 32 bits.
    return {
        {
            .kind = "backdrop_blur",
            .category = EffectCategory::Blur,
            .summary = "레이어 뒤의 그림을 흐려 레이어 모양으로 오린다",
            .props =
                {
                    number("blurriness", 20, Pixels, 0, 3000),
                    number("tint", 0, Ratio, 0, 1),
                    choice("kernel", one_of<"gaussian", "triangle">),
                    choice("region", one_of<"expanded", "layer">),
                    choice("edge", one_of<"clamp", "mirror", "transparent">),
                    choice("composite", one_of<"tint", "under">),
                    number("silhouette_gain", 1, None, 1, 1000),
                    flag("progressive"),
                    number("start_blurriness", 0, Pixels, 0, 3000),
                    number("start_x", 0, Pixels, -1e6, 1e6),
                    number("start_y", 0, Pixels, -1e6, 1e6),
                    number("end_x", 0, Pixels, -1e6, 1e6),
                    number("end_y", 100, Pixels, -1e6, 1e6),
                },
            .reads_backdrop = true,
            .presets =
                {
                    {"panel-stripes-12", {{"blurriness", 12.0}}, Panel, Stripes},
                    {"panel-tint-30", {{"blurriness", 30.0}, {"tint", 0.3}}, Panel, Stripes},
                    {"logo-photo-sharp", {{"blurriness", 0.0}}, Logo, Photo},
                    {"logo-figma-under",
                     {{"blurriness", 12.0},
                      {"silhouette_gain", 4.0},
                      {"kernel", "triangle"},
                      {"region", "layer"},
                      {"edge", "mirror"},
                      {"composite", "under"}},
                     Logo,
                     Stripes},
                    {"panel-figma-progressive",
                     {{"blurriness", 16.0},
                      {"start_blurriness", 0.0},
                      {"progressive", true},
                      {"start_y", 20.0},
                      {"end_y", 76.0},
                      {"kernel", "triangle"},
                      {"region", "layer"},
                      {"edge", "mirror"},
                      {"composite", "under"}},
                     Panel,
                     Stripes},
                },
            .neutral_settings = {{{"tint", 1.0}}},
        },
        {
            .kind = "brightness_contrast",
            .category = EffectCategory::Color,
            .summary = "밝기와 대비",
            .props =
                {
                    number("brightness", 0, Ratio, -1, 1),
                    number("contrast", 0, Ratio, -1, 1),
                },
            .presets =
                {
                    {"photo-bright", {{"brightness", 0.25}}, Photo},
                    {"photo-contrast", {{"contrast", 0.5}}, Photo},
                    {"photo-flat-dark", {{"brightness", -0.2}, {"contrast", -0.5}}, Photo},
                    {"logo-contrast", {{"contrast", 0.6}}, Logo},
                },
            .neutral_settings = {{}},
        },
        {
            .kind = "image_adjust",
            .category = EffectCategory::Color,
            .summary = "피그마 이미지 조정 7종(노출, 대비, 채도, 색온도, 색조, 하이라이트, 그림자)",
            .props =
                {
                    number("exposure", 0, Ratio, -1, 1),
                    number("contrast", 0, Ratio, -1, 1),
                    number("saturation", 0, Ratio, -1, 1),
                    number("temperature", 0, Ratio, -1, 1),
                    number("tint", 0, Ratio, -1, 1),
                    number("highlights", 0, Ratio, -1, 1),
                    number("shadows", 0, Ratio, -1, 1),
                    choice("space", one_of<"linear", "gamma">),
                },
            .presets =
                {
                    {"photo-exposure-plus-60", {{"exposure", 0.6}}, Photo},
                    {"photo-contrast-highlights", {{"contrast", 0.5}, {"highlights", -0.7}}, Photo},
                    {"photo-warm-saturate",
                     {{"temperature", 0.4}, {"tint", -0.2}, {"saturation", 0.6}},
                     Photo},
                    {"logo-shadows-exposure-minus", {{"shadows", 0.8}, {"exposure", -0.3}}, Logo},
                },
            .neutral_settings = {{}, {{"space", "gamma"}}},
        },
        {
            .kind = "mosaic",
            .category = EffectCategory::Color,
            .summary = "정사각형 블록마다 색과 투명도를 평균해 모자이크를 만든다",
            .props =
                {
                    number("block_size", 16, Pixels, 1, 256),
                },
            .presets =
                {
                    {"photo", {{"block_size", 9.0}}, Photo},
                    {"alpha", {{"block_size", 5.0}}, Glyph},
                },
            .neutral_settings = {{{"block_size", 1.0}}},
        },
        {
            .kind = "noise",
            .category = EffectCategory::Color,
            .summary = "피그마 노이즈. 칸마다 난수로 점을 찍어 레이어 모양 위에 얹는다",
            .props =
                {
                    choice("noise_type", one_of<"mono", "duo", "multi">),
                    choice("blend_mode", design_blends),
                    number("size_x", 0.5, Pixels, 0, 1000),
                    number("size_y", 0.5, Pixels, 0, 1000),
                    number("density", 1, Ratio, 0, 1),
                    color("color", Rgba{0, 0, 0, 0.25}),
                    color("secondary_color", Rgba{0, 0, 0, 0.25}),
                    number("opacity", 1, Ratio, 0, 1),
                    fixed(number("seed", 0, None, 0, 16777215)),
                    fixed(number("seed_high", 0, None, 0, 255)),
                    choice("space", one_of<"linear", "gamma">),
                },
            .presets =
                {
                    {"logo-mono-2",
                     {{"size_x", 2.0},
                      {"size_y", 2.0},
                      {"density", 0.5},
                      {"color", hex("#000000a0")},
                      {"seed", 12345.0}},
                     Logo},
                    {"photo-duo-3x1",
                     {{"noise_type", "duo"},
                      {"size_x", 3.0},
                      {"size_y", 1.0},
                      {"density", 0.7},
                      {"color", hex("#ffffffc0")},
                      {"secondary_color", hex("#2040ff80")},
                      {"seed", 777.0},
                      {"seed_high", 200.0}},
                     Photo},
                    {"logo-multi-half",
                     {{"noise_type", "multi"},
                      {"size_x", 0.5},
                      {"size_y", 0.5},
                      {"opacity", 0.6},
                      {"seed", 4242.0}},
                     Logo},
                },
            .neutral_settings = {{{"density", 0.0}}},
        },
        {
            .kind = "texture",
            .category = EffectCategory::Color,
            .summary = "피그마 텍스처. 칸마다 무작위로 옮겨 가장자리를 거칠게 흩뜨린다",
            .props =
                {
                    number("size_x", 4, Pixels, 0, 1000),
                    number("size_y", 4, Pixels, 0, 1000),
                    number("radius", 4, Pixels, 0, 1000),
                    flag("clip_to_shape"),
                    number("silhouette_gain", 1, None, 1, 1000),
                    fixed(number("seed", 0, None, 0, 16777215)),
                    fixed(number("seed_high", 0, None, 0, 255)),
                },
            .presets =
                {
                    {"logo-4", {{"seed", 99.0}}, Logo},
                    {"glyph-fine-8",
                     {{"size_x", 1.0},
                      {"size_y", 1.0},
                      {"radius", 8.0},
                      {"seed", 31337.0},
                      {"seed_high", 17.0}},
                     Glyph},
                    {"logo-clip-wide",
                     {{"size_x", 6.0},
                      {"size_y", 2.0},
                      {"radius", 5.0},
                      {"clip_to_shape", true},
                      {"silhouette_gain", 2.0},
                      {"seed", 5.0}},
                     Logo},
                },
            .neutral_settings = {{{"radius", 0.0}}, {{"radius", 0.0}, {"clip_to_shape", true}}},
        },
        {
            .kind = "wave_refraction",
            .category = EffectCategory::Waves,
            .summary = "교차 파동 또는 동심원 굴절과 RGB 색 분산",
            .props =
                {
                    choice("mode", one_of<"cross", "radial">),
                    number("center_x", 0, Pixels, -100000, 100000),
                    number("center_y", 0, Pixels, -100000, 100000),
                    number("amplitude", 8, Pixels, 0, 512),
                    number("wavelength", 160, Pixels, 2, 10000),
                    number("phase", 0, Degrees, -36000, 36000),
                    number("roughness", 0.36, Ratio, 0, 1),
                    number("dispersion", 0, Pixels, -256, 256),
                    number("radius", 540, Pixels, 1, 100000),
                    flag("repeat_edge"),
                    number("aspect", 1, None, 0.1, 10),
                    number("falloff", 240, Pixels, 1, 100000),
                    color("highlight", "#ffffff"),
                    number("intensity", 0, None, 0, 4),
                },
            .presets =
                {
                    {"radial",
                     {{"mode", "radial"},
                      {"center_x", 64.0},
                      {"center_y", 48.0},
                      {"wavelength", 18.0},
                      {"phase", 60.0},
                      {"aspect", 0.72},
                      {"intensity", 0.55},
                      {"falloff", 35.0},
                      {"highlight", hex("#00ffdd")}},
                     Stripes},
                    {"ripple", {{"wavelength", 42.0}, {"phase", 75.0}, {"repeat_edge", true}}, Stripes},
                    {"prism",
                     {{"center_x", 64.0},
                      {"center_y", 48.0},
                      {"radius", 42.0},
                      {"dispersion", 6.0},
                      {"amplitude", 3.0},
                      {"wavelength", 34.0}},
                     Glyph},
                },
            .neutral_settings = {{{"amplitude", 0.0}, {"dispersion", 0.0}}},
        },
        {
            .kind = "wave_warp",
            .category = EffectCategory::Waves,
            .summary =
                "한 방향으로 진행하는 물결로 휘게 한다. 속도는 초당 주기, 방향은 위쪽부터 시계 방향이다",
            .props =
                {
                    number("amplitude", 12, Pixels, 0, 1024),
                    number("wavelength", 160, Pixels, 2, 10000),
                    number("direction", 90, Degrees, -36000, 36000),
                    number("wave_speed", 1, None, -30, 30),
                    number("phase", 0, Degrees, -36000, 36000),
                    flag("repeat_edge"),
                },
            .varies_with_time = true,
            .presets =
                {
                    {"flag", {{"wavelength", 48.0}}, Logo},
                    {"diagonal", {{"direction", 45.0}, {"repeat_edge", true}}, Photo, Nothing, 6, 0.2},
                },
            .neutral_settings = {{{"amplitude", 0.0}}},
        },
    };
}
// clang-format on

}  // namespace stage
