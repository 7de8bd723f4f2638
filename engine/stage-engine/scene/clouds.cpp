/*
 * Turns a cloud part and its enabled children into a cloud scene for the 3D renderer. The part
 * itself supplies the settings, and each child is a generator that is run on the same scene in
 * turn. Properties are checked against the definition of their kind before they are read. The
 * first error ends the build and is passed on as a 3D error.
 */
#include "stage-engine/scene/clouds.h"

#include <algorithm>

#include "base/message.h"
#include "stage-3d/generate.h"
#include "stage-kinds/clouds.h"

namespace stage {

namespace {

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

const PartKindDef* find_kind(std::string_view name) {
    const std::vector<PartKindDef>& kinds = build_cloud_part_kinds();
    const auto found = std::ranges::find(kinds, name, &PartKindDef::name);
    return found == kinds.end() ? nullptr : &*found;
}

Result<SurfaceFormulas, ThreeDError> read_formulas(const PartNode& part) {
    // A missing text and a formula that can't be parsed both end up as the same type of error.
    // Since x, y and z are read in that order, the first bad one is reported.
    const auto read = [&](std::string_view prop) -> Result<SurfaceExpr, ThreeDError> {
        const auto formula = parse_surface_expression(TRY(text(part, prop)));
        if (!formula) return refuse(std::string(fmt_surface_expr_error(formula.error())));
        return *formula;
    };
    SurfaceFormulas formulas = {.x = TRY(read("x")), .y = {}, .z = {}};
    formulas.y = TRY(read("y"));
    formulas.z = TRY(read("z"));
    return formulas;
}

Result<void, ThreeDError> add_generator(const PartNode& part, CloudScene& scene) {
    const PartKindDef* kind = find_kind(part.kind);
    // The cloud's own kind is among the known kinds, so it is excluded here, which keeps clouds
    // from being nested.
    if (!kind || kind->name == cloud_part_kind) return refuse(fill("{}은 구름 생성기가 아니다", part.kind));
    if (!part.children.empty()) return three_d_fail("구름 생성기는 자식을 가질 수 없다");
    TRY(check_props(part, *kind));

    const std::string_view name = cloud_generator_short_name(part.kind);
    // Dereferenced without a check, so each kind that gets past the test above must have a
    // generator under its short name.
    const CloudGeneratorDef& generator = **find_cloud_generator(name);
    const auto numbers = read_generator_numbers(part, generator.params);
    if (!numbers) return refuse(numbers.error());
    const Rgba point_color = TRY(colour(part, "point_color"));
    // The line colour is read only if the layout has more than points. Otherwise white is passed
    // on.
    const bool has_lines = generator.layout != GeneratorLayout::Points;
    const Rgba line_color = has_lines ? TRY(colour(part, "line_color")) : Rgba{1, 1, 1, 1};
    std::optional<SurfaceFormulas> formulas;
    if (name == "surface") formulas = TRY(read_formulas(part));
    return generate_cloud(name, *numbers, point_color, line_color, formulas ? &*formulas : nullptr, scene);
}

}  // namespace

Result<CloudScene, ThreeDError> build_cloud(const PartNode& part, FrameSize canvas,
                                            const Transform3DValues& space) {
    TRY(check_props(part, *find_kind(cloud_part_kind)));
    CloudScene scene = {
        .width = canvas.width, .height = canvas.height, .settings = {}, .points = {}, .segments = {}};
    CloudSettings& settings = scene.settings;
    settings.transform = space;
    // Here and in the two settings below, any text other than the one compared selects the second
    // choice.
    settings.blend = TRY(text(part, "blend")) == "add" ? CloudBlend::Add : CloudBlend::Normal;
    settings.edge = TRY(text(part, "edge")) == "soft" ? PointEdge::Soft : PointEdge::Glow;
    settings.width_mode =
        TRY(text(part, "width_mode")) == "screen" ? LineWidthMode::Screen : LineWidthMode::Perspective;
    // Read without a check of its own, so check_props must have run before.
    settings.falloff = std::get<double>(*part.props.get("falloff"));
    // Disabled children are skipped before any check, so their mistakes don't fail the cloud.
    for (const PartNode& child : part.children)
        if (child.enabled) TRY(add_generator(child, scene));
    return scene;
}

}  // namespace stage
