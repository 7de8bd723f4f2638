// Effects that consist of a single shader function, which users can write themselves.
#include "stage-kinds/effects/tables.h"

namespace stage {

using namespace rows;

namespace {

// Shows two colours that meet at a moving wave.
constexpr std::string_view default_body = R"(fn effect(p: vec2f) -> vec4f {
    let uv = (p - ctx_origin()) / ctx_size();
    let t = saturate(uv.x + P.a * sin(uv.y * P.b + ctx_time() * P.c));
    return mix(P.color_a, P.color_b, t) * src(p).a;
})";

}  // namespace

// clang-format off: one row a line.
std::vector<EffectDef> material_effects() {
    // Parameters here carry a label after the name, unlike in the blur and picture tables. The
    // entries' order is kept in the final list. The names color_a, color_b, a, b and c of
    // material_shader are read as P.color_a and so on by default_body, so renaming one breaks the
    // default shader, while d is there for users' own code. With a = 0.15, a pixel at uv.x = 0.5
    // gets a mix between 0.35 and 0.65. The wave moves through ctx_time() times c, hence
    // varies_with_time, and c = 0 would hold it still.
    return {
        {
            .kind = "liquid_gradient",
            .category = EffectCategory::Waves,
            .summary = "리퀴드 그라데이션",
            .props =
                {
                    choice("pattern", "그라데이션 유형",
                           one_of<"tide", "mesh", "radial", "linear", "silk", "noise", "conic">),
                    color("color_a", "색상 1", "#2f71b9"),
                    color("color_b", "색상 2", "#ded7b5"),
                    color("color_c", "색상 3", "#1a4eca"),
                    color("color_d", "색상 4", "#00001f"),
                    number("gradient_x", "중심 X", 0.5, None, -2, 3),
                    number("gradient_y", "중심 Y", 0.5, None, -2, 3),
                    number("gradient_zoom", "범위", 1, None, 0.01, 20),
                    number("gradient_angle", "회전 °", 0, None, -3600, 3600),
                    number("bend", "곡률", 1, None, -3, 3),
                    number("ripple", "주름", 0, None, -2, 2),
                    number("frequency", "주파수", 3, None, 0.01, 64),
                    number("phase", "위상 °", 0, None, -36000, 36000),
                    number("sheen", "반사광", 1, None, 0, 4),
                    number("point_x", "색상점 X", 0.5, None, -1, 2),
                    number("point_y", "색상점 Y", 0.5, None, -1, 2),
                    number("falloff", "색상점 범위", 0.35, None, 0.01, 2),
                    number("influence", "색상점 강도", 0, None, 0, 1),
                    color("point_color", "색상점", "#88e7fc"),
                },
        },
        {
            .kind = "liquid_glass",
            .category = EffectCategory::Waves,
            .summary = "리퀴드 글라스",
            .props =
                {
                    choice("surface", "표면", one_of<"alpha", "sphere", "panel">),
                    number("refraction", "굴절 강도", 1, None, -3, 3),
                    number("thickness", "두께", 1, None, 0, 4),
                    number("curvature", "모서리 곡률", 0.52, None, 0, 1),
                    number("dispersion", "색 분산", 1, None, 0, 6),
                    number("frost", "배경 흐림", 12, None, 0, 240),
                    number("light_angle", "조명 각도 °", 0, None, -3600, 3600),
                    number("specular", "반사광", 1, None, 0, 4),
                    number("rim_width", "테두리 폭", 1, None, 0.1, 6),
                    color("glass_color", "유리 색", "#cbeaff"),
                    number("tint", "착색", 0, None, 0, 1),
                    number("transmission", "투명도", 1, None, 0, 1),
                    number("glass_mix", "효과 혼합", 1, None, 0, 1),
                },
            .reads_backdrop = true,
        },
        {
            .kind = "material_mix",
            .category = EffectCategory::Material,
            .summary = "두 입력 합성",
            .props =
                {
                    choice("operation", "합성 방식",
                           one_of<"mix", "over", "multiply", "screen", "add", "subtract", "difference",
                                  "mask", "luma", "displace", "light", "normal_map", "refract", "metal">),
                    number("factor", "혼합량", 0.5, None, 0, 1),
                    number("distance_px", "변위 거리", 24, None, -2000, 2000),
                    number("light_angle", "조명 각도 °", 45, None, -3600, 3600),
                    number("specular", "반사광", 1, None, 0, 6),
                    color("shine_color", "반사광 색", "#ffffff"),
                },
            .reads_backdrop = true,
        },
        {
            .kind = "material_shader",
            .category = EffectCategory::Material,
            .summary = "사용자 셰이더",
            .props =
                {
                    text("wgsl", "WGSL", default_body),
                    color("color_a", "색상 A", "#253bda"),
                    color("color_b", "색상 B", "#35eeab"),
                    number("a", "변수 A", 0.15, None, -10000, 10000),
                    number("b", "변수 B", 10, None, -10000, 10000),
                    number("c", "변수 C", 1, None, -10000, 10000),
                    number("d", "변수 D", 0, None, -10000, 10000),
                },
            .reads_backdrop = true,
            .varies_with_time = true,
        },
    };
}
// clang-format on

}  // namespace stage
