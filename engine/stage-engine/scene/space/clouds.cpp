/*
 * Reads a cloud part with its child generators and runs them to fill a CloudScene. Checking and
 * building share read_generators, so both refuse the same props, though building can still fail
 * while points are generated. Failures from the helpers are turned into ThreeDError on the way.
 */
#include "stage-engine/scene/space/clouds.h"

#include <algorithm>

#include "base/message.h"
#include "stage-3d/generate.h"
#include "stage-kinds/clouds.h"

namespace stage {

namespace {

// Returns what `fail` makes rather than a Result, so functions with different value types can all
// return it.
auto refuse(std::string text) {
    return fail(ThreeDError{ThreeDError::Detail{std::move(text)}});
}
Result<std::string_view, ThreeDError> text(const PartNode& part, std::string_view prop) {
    const auto value = part_prop_text(part, prop);
    if (!value) return refuse(fmt_part_prop_error(value.error()));
    return *value;
}
Result<Rgba, ThreeDError> colour(const PartNode& part, std::string_view prop) {
    const auto value = part_prop_color(part, prop);
    if (!value) return refuse(fmt_part_prop_error(value.error()));
    return *value;
}

Result<void, ThreeDError> check_props(const PartNode& part, const PartKindDef& kind) {
    if (auto checked = check_cloud_part_props(part, kind.props); !checked) return refuse(checked.error());
    return {};
}

// The pointer leads into the list of kinds and is valid only as long as that list. An unknown name
// gives null.
const PartKindDef* find_kind(std::string_view name) {
    const std::vector<PartKindDef>& kinds = build_cloud_part_kinds();
    const auto found = std::ranges::find(kinds, name, &PartKindDef::name);
    return found == kinds.end() ? nullptr : &*found;
}

Result<SurfaceFormulas, ThreeDError> read_formulas(const PartNode& part) {
    const auto read = [&](std::string_view prop) -> Result<SurfaceExpr, ThreeDError> {
        const auto formula = parse_surface_expression(TRY(text(part, prop)));
        if (!formula) return refuse(std::string(fmt_surface_expr_error(formula.error())));
        return *formula;
    };
    // Read one after another, so the first bad formula in the order x, y, z is the one reported.
    SurfaceFormulas formulas = {.x = TRY(read("x")), .y = {}, .z = {}};
    formulas.y = TRY(read("y"));
    formulas.z = TRY(read("z"));
    return formulas;
}

// A part that generates points, with everything it needs.
struct Generator {
    // A view, not a copy: the text behind it must outlive the generator.
    std::string_view name;
    std::vector<GeneratorNumber> numbers;
    // The line colour stays white for generators that only make points.
    Rgba point_color, line_color = {1, 1, 1, 1};
    std::optional<SurfaceFormulas> formulas = {};
};

Result<Generator, ThreeDError> read_generator(const PartNode& part) {
    const PartKindDef* kind = find_kind(part.kind);
    // The list of kinds also contains the cloud itself, so a cloud inside a cloud has to be
    // refused separately.
    if (!kind || kind->name == cloud_part_kind) return refuse(fill("{}은 구름 생성기가 아니다", part.kind));
    if (!part.children.empty()) return three_d_fail("구름 생성기는 자식을 가질 수 없다");
    TRY(check_props(part, *kind));

    const std::string_view name = cloud_generator_short_name(part.kind);
    // Dereferenced without a check: each kind in the list other than the cloud needs a generator
    // with that short name.
    const CloudGeneratorDef& def = **find_cloud_generator(name);
    auto numbers = read_generator_numbers(part, def.params);
    if (!numbers) return refuse(numbers.error());
    const Rgba point_color = TRY(colour(part, "point_color"));
    Generator generator = {.name = name, .numbers = *std::move(numbers), .point_color = point_color};
    // A generator with the Points layout has no use for line_color, so it isn't read from the
    // part.
    if (def.layout != GeneratorLayout::Points) generator.line_color = TRY(colour(part, "line_color"));
    if (name == "surface") generator.formulas = TRY(read_formulas(part));
    return generator;
}

Result<std::vector<Generator>, ThreeDError> read_generators(const PartNode& cloud) {
    TRY(check_props(cloud, *find_kind(cloud_part_kind)));
    std::vector<Generator> generators;
    // Disabled children are skipped before they are read, so wrong props in them cause no error. A
    // cloud without enabled children gives an empty list.
    for (const PartNode& child : cloud.children)
        if (child.enabled) generators.push_back(TRY(read_generator(child)));
    return generators;
}

}  // namespace

Result<void, ThreeDError> check_cloud(const PartNode& part) {
    TRY(read_generators(part));
    return {};
}

Result<CloudScene, ThreeDError> build_cloud(const PartNode& part, FrameSize canvas,
                                            const Transform3DValues& space) {
    // Everything is read before any points are made, so a bad child fails early.
    const std::vector<Generator> generators = TRY(read_generators(part));
    CloudScene scene = {
        .width = canvas.width, .height = canvas.height, .settings = {}, .points = {}, .segments = {}};
    CloudSettings& settings = scene.settings;
    settings.transform = space;
    // Any text other than "add" means Normal. The settings below work the same way, falling back
    // to Glow and Perspective.
    settings.blend = TRY(text(part, "blend")) == "add" ? CloudBlend::Add : CloudBlend::Normal;
    settings.edge = TRY(text(part, "edge")) == "soft" ? PointEdge::Soft : PointEdge::Glow;
    settings.width_mode =
        TRY(text(part, "width_mode")) == "screen" ? LineWidthMode::Screen : LineWidthMode::Perspective;
    // Taken without a check, so the part must hold `falloff` as a double.
    settings.falloff = std::get<double>(*part.props.get("falloff"));
    // Generators run in the order of the children and all write into the same scene.
    for (const Generator& generator : generators) {
        const SurfaceFormulas* formulas = generator.formulas ? &*generator.formulas : nullptr;
        TRY(generate_cloud(generator.name, generator.numbers, generator.point_color, generator.line_color,
                           formulas, scene));
    }
    return scene;
}

}  // namespace stage
