/*
 * Describes the point-cloud generators in one table and derives the part kinds from it, so a
 * generator's parameters are written once and reach both. The kind list is built by stripping the
 * "cloud_" prefix from each kind name and looking up the rest in the generator table, which
 * therefore gets built first. Both tables are built on first use and never change afterwards, so
 * pointers and references into them stay valid. The last two functions work on a single part: one
 * checks its properties against definitions that the caller passes in, the other collects its
 * numbers in the order of such definitions. Failures come back as text in the Result.
 */
#include "stage-kinds/clouds.h"

#include <algorithm>

#include "base/message.h"
#include "stage-kinds/rows.h"

namespace stage {
namespace {

using namespace rows;

// Kind names in list_kinds are this prefix followed by a generator's name, and
// cloud_generator_short_name removes it again. Changing it here means changing those literals too.
constexpr std::string_view kind_prefix = "cloud_";

// Builds the parameters that follow from the layout alone. Points gets size and brightness, Line
// also gets width, and Grid gets width, columns and rows, so a sphere starts with five common
// parameters before its own radius.
Rows common_params(GeneratorLayout layout) {
    // clang-format off: one row a line.
    Rows params = {
        number("size", "점 지름", 2, Pixels, 0, 2046),
        number("brightness", "점 밝기", 1, Ratio, 0, 65504),
    };
    // Points draws no lines, so a width would have no effect there.
    if (layout != GeneratorLayout::Points) params.push_back(number("width", "선 굵기", 1, Pixels, 0, 2046));
    // A grid's number of points follows from its columns and rows, 128 by 64 or 8192 with the
    // defaults. The generators with the other layouts list count() among their own parameters
    // instead.
    if (layout == GeneratorLayout::Grid) {
        params.push_back(number("columns", "가로 점 개수", 128, None, 2, 4096));
        params.push_back(number("rows", "세로 점 개수", 64, None, 2, 4096));
    }
    // clang-format on
    return params;
}

PropDef radius() {
    return number("radius", "반지름", 200, Pixels, 0, 1e6);
}
// The default is an argument because the shapes need different ones: 450 for the helix, 100 for
// the rose and 65 for the terrain. The range is the same for all three.
PropDef height(double value) {
    return number("height", "높이", value, Pixels, 0, 1e6);
}
// For generators without a grid. The minimum of 2 is the same as for columns and rows.
PropDef count() {
    return number("count", "점 개수", 1024, None, 2, 1e6);
}
// Used by the surface and the terrain. The key is "t", the name that the surface's default depth
// formula uses, so renaming it here would separate the two.
PropDef time() {
    return number("t", "수식 시각", 0, Seconds, anywhere);
}

// Puts the layout's parameters before the generator's own, in the order of the arguments. A helix
// thus has size, brightness, width, radius, count, turns and height. Anything that reads numbers
// by these definitions gets them in this order, so moving an argument changes the position of its
// value.
template <class... Params>
CloudGeneratorDef generator(std::string_view name, std::string_view label, GeneratorLayout layout,
                            const Params&... own) {
    return {name, label, layout, join(common_params(layout), own...)};
}

// Turns a generator into a part kind: its numeric parameters first, then the colours, then the
// formulas if it has them. Colours and formulas are added only to the part kind, so
// generator.params keeps nothing but numbers and can be passed to read_generator_numbers. The kind
// is the full name with the prefix, while generator.name is the short one.
PartKindDef generator_kind(const CloudGeneratorDef& generator, std::string_view kind) {
    PartKindDef part =
        leaf(kind, generator.label, generator.params, color("point_color", "점 색", "#ffffff"));
    // Follows the same condition as width in common_params, so a part has a line colour exactly
    // when it has a line width. The scatter gets neither.
    if (generator.layout != GeneratorLayout::Points)
        append(part.props, color("line_color", "선 색", "#ffffff"));
    // Chosen by the generator's short name, not by its layout, because the other grids have no
    // formulas. Renaming "surface" in the table without changing this would silently drop the
    // three properties. With the defaults, u = 0.5 and v = 0.5 give x = 0 and y = 0, so the middle
    // of the parameter range lands on the origin.
    if (generator.name == "surface") {
        append(part.props, text("x", "가로 좌표 식", "400*(u-0.5)"));
        append(part.props, text("y", "세로 좌표 식", "400*(v-0.5)"));
        append(part.props, text("z", "깊이 식", "40*sin(8*u+t)*cos(8*v)"));
    }
    return part;
}

// Starts with the parent kind cloud_3d, which has no generator and so is written out by hand, and
// then adds one kind for each listed name.
std::vector<PartKindDef> list_kinds() {
    // clang-format off: one row a line.
    std::vector<PartKindDef> kinds = {
        not_offered(parent("cloud_3d", "3D 점과 선", choice("blend", "내부 합성", one_of<"add", "normal">),
                           choice("edge", "점 가장자리", one_of<"soft", "glow">),
                           choice("width_mode", "선 굵기 기준", one_of<"screen", "perspective">),
                           number("falloff", "거리별 밝기 감쇠", 0, Ratio, 0, 1))),
    };
    // clang-format on
    constexpr auto names = one_of<"cloud_sphere", "cloud_torus", "cloud_helix", "cloud_surface", "cloud_rose",
                                  "cloud_terrain", "cloud_scatter">;
    // The result of the lookup is dereferenced without a check, so each name must be the prefix
    // plus a name from cloud_generators(), as all seven are. The order here sets the order of the
    // kinds. A generator that is added only to the table can be found by name but gets no part
    // kind until it is listed here as well.
    for (std::string_view name : names)
        kinds.push_back(generator_kind(**find_cloud_generator(cloud_generator_short_name(name)), name));
    return placed(std::move(kinds), "shapes", {"shape"});
}

}  // namespace

// Built on the first call, which also builds the generator table. Later calls return the same
// vector.
const std::vector<PartKindDef>& build_cloud_part_kinds() {
    static const std::vector<PartKindDef> kinds = list_kinds();
    return kinds;
}

// The table must stay static and unchanged, because find_cloud_generator hands out pointers to its
// elements. Each row gives only what is particular to the generator, and generator() puts the
// layout's parameters in front. The scatter's seed ends at 4294967295, the largest unsigned 32-bit
// number.
const std::vector<CloudGeneratorDef>& cloud_generators() {
    using enum GeneratorLayout;
    // clang-format off: one row a line.
    static const std::vector<CloudGeneratorDef> generators = {
        generator("sphere", "구", Grid, radius()),
        generator("torus", "원환", Grid, radius(), number("tube", "단면 반지름", 55, Pixels, 0, 1e6)),
        generator("helix", "나선", Line, radius(), count(),
                  number("turns", "감는 횟수", 4, None, -10000, 10000), height(450)),
        generator("surface", "수식 곡면", Grid, time()),
        generator("rose", "장미 꽃잎", Grid, radius(), number("petals", "꽃잎 수", 5, None, 1, 128),
                  number("twist", "꼬임 각도", 48, Degrees, -3600, 3600), height(100)),
        generator("terrain", "격자 지형", Grid, number("span", "지형 너비", 500, Pixels, 0, 1e6), height(65),
                  number("frequency", "파동 횟수", 2, None, 0, 10000), time()),
        generator("scatter", "무작위 흩뿌리기", Points, radius(), count(),
                  number("seed", "난수 시드", 1, None, 0, 4294967295)),
    };
    // clang-format on
    return generators;
}

// Expects the short name: "sphere" is found, but "cloud_sphere" is an error until
// cloud_generator_short_name has shortened it. The pointer leads into the static table, so the
// caller must not free it and may keep it.
Result<const CloudGeneratorDef*, std::string> find_cloud_generator(std::string_view name) {
    const auto& generators = cloud_generators();
    const auto at = std::ranges::find(generators, name, &CloudGeneratorDef::name);
    // The text quotes the name as it was passed in, so a caller that shortened a kind first shows
    // the short form.
    if (at == generators.end()) return fail(fill("알 수 없는 생성기 {}", name));
    return &*at;
}

// A name without the prefix comes back unchanged, so short names can be passed too. "cloud_3d"
// becomes "3d", which no generator has, so a lookup with it fails. The result is a view into the
// argument's characters and is valid only as long as they are.
std::string_view cloud_generator_short_name(std::string_view kind) {
    while (kind.starts_with(kind_prefix)) kind.remove_prefix(kind_prefix.size());
    return kind;
}

// Goes through the properties that the part has, not through the definitions, which is why a
// missing one goes unnoticed and a part without properties passes. It stops at the first problem,
// so the text describes one property even if several are wrong.
Result<void, std::string> check_cloud_part_props(const PartNode& part, std::span<const PropDef> defs) {
    for (const auto& [name, value] : part.props) {
        const PropDef* def = find_prop_def_in_list(defs, name);
        // An unknown name has to be caught before the value check, which needs the definition.
        if (!def) return fail(fill("{}에 {} 속성이 없다", part.kind, name));
        if (auto checked = check_prop_value(*def, value); !checked)
            return fail(fmt_value_error(checked.error()));
    }
    return {};
}

// Goes through the definitions instead of the part's properties, so on success there is exactly
// one number for each definition, at the same index. The first number that can't be read ends the
// call with an error, and the numbers collected so far are dropped. Empty definitions give an
// empty list. The names in the result are views taken from the definitions, so their text must
// outlive it.
Result<std::vector<GeneratorNumber>, std::string> read_generator_numbers(const PartNode& part,
                                                                         std::span<const PropDef> defs) {
    std::vector<GeneratorNumber> numbers;
    for (const PropDef& def : defs) {
        const auto value = part_prop_number(part, def.name);
        if (!value) return fail(fmt_part_prop_error(value.error()));
        numbers.push_back({def.name, *value});
    }
    return numbers;
}

}  // namespace stage
