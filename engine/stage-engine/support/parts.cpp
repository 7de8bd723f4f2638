// Checks whether the parts of a layer can be drawn, as far as that is possible without drawing them.
#include <algorithm>
#include <ranges>

#include "base/message.h"
#include "stage-anim/expr/expr.h"
#include "stage-core/id.h"
#include "stage-engine/render/masks.h"
#include "stage-engine/scene/drawing/drawing.h"
#include "stage-engine/scene/effects/effect_nodes.h"
#include "stage-engine/scene/space/clouds.h"
#include "stage-engine/support/rules.h"
#include "stage-engine/support/support.h"
#include "stage-shape/geometry.h"
#include "stage-shape/tree.h"

namespace stage {
namespace {

using Done = Result<void, EngineError>;

// The view refers to `parts` without copying it, so the list must stay alive during the loop. It
// filters one level only: whoever goes down to the children has to filter them again.
auto enabled(const std::vector<PartNode>& parts) {
    return std::views::filter(parts, &PartNode::enabled);
}

// ---- Shapes

// Placeholders for paths and pictures that exist only when a frame is drawn.
struct StandIns {
    PartResources resources;
    bool suffice = true;   // false if the size of a picture matters
    bool drawable = true;  // false for paths that are only known when a frame is drawn
};

// Parses both expressions, so that a faulty one is reported without drawing. The placeholder has
// the right number of points and is closed like the real path, but its points are all the same
// default one. Its bounds would mean nothing, hence `drawable` becomes false.
Done add_expression_path(StandIns& stand_ins, const PartNode& node) {
    const ExpressionPathSettings path = TRY(read_expression_path(node));
    for (std::string_view text : {path.x, path.y}) {
        if (auto parsed = parse_anim_expr(text); !parsed) {
            return invalid(fill("도형 {}의 식 오류. {}", node.id, fmt_motion_error(parsed.error())));
        }
    }
    PathValue& points = stand_ins.resources.expression_paths[node.id];
    points = {.closed = path.closed, .points = std::vector<PathPoint>(path.samples)};
    stand_ins.drawable = false;
    return {};
}

// Registers a picture of one pixel under the ID, so that reading the shape finds something there.
// Whether the picture exists isn't checked here, only whether its ID is well formed.
Done add_picture(StandIns& stand_ins, const PartNode& node) {
    auto image = part_prop_text(node, "image");
    if (!image) return invalid(fmt_part_prop_error(image.error()));
    if (image->empty()) return {};  // no picture is wanted
    const std::string name(*image);
    if (auto id = check_id(name); !id) {
        return invalid(fill("도형 {}의 원본 ID 오류. {}", node.id, fmt_id_error(id.error())));
    }
    stand_ins.resources.pictures[name] = {std::make_shared<const std::vector<uint8_t>>(4), 1, 1};
    // Uses &= so that a later picture can't undo what an earlier mesh has found.
    stand_ins.suffice &= node.kind != "shape_mesh";
    return {};
}

// Goes through the shape and its enabled descendants with a stack instead of recursion. The last
// child is taken first, so with faults in two siblings, the error of the later one is returned.
// The shape itself isn't tested for being enabled, which is up to the caller.
Result<StandIns, EngineError> find_stand_ins(const PartNode& shape) {
    StandIns stand_ins;
    std::vector<const PartNode*> waiting = {&shape};
    while (!waiting.empty()) {
        const PartNode& node = *waiting.back();
        waiting.pop_back();
        if (node.kind == "shape_expression") TRY(add_expression_path(stand_ins, node));
        if (node.props.contains("image")) TRY(add_picture(stand_ins, node));
        for (const PartNode& child : enabled(node.children)) waiting.push_back(&child);
    }
    return stand_ins;
}

// The rules for the tree don't need any pictures and are always checked. The shape is read only if
// the placeholders can stand for the real resources, since a mesh might otherwise be refused
// because of the size of a picture that isn't the real one.
Done check_shape(const PartNode& shape) {
    const StandIns stand_ins = TRY(find_stand_ins(shape));
    TRY(check_shape_part_tree(shape));
    if (stand_ins.suffice) TRY(read_shape_tree(stand_ins.resources, {&shape, 1}));
    return {};
}

// ---- Simulations

Done check_texture_layer(const DocVersion& document, const DocArtboard& artboard, const DocLayer& user,
                         const std::string& id) {
    auto place = find_layer_place(document.project, document.index, id);
    const DocArtboard* holder = place ? &document.project.artboards[place->artboard] : nullptr;
    // The order matters: `holder` is null for an unknown ID, which differs from &artboard and ends
    // the condition before `holder` is used. A layer of another artboard is refused the same way,
    // as is a group.
    if (holder != &artboard || id == user.id ||
        layer_type(holder->layers[place->layer]->kind) == LayerType::Group) {
        return invalid(fill("입자가 참조한 레이어 {}가 없거나 자기 자신이다", id));
    }
    return {};
}

// Builds the configuration from the part as a test, and discards it. A failure while building is
// returned as it is, whereas a configuration that is absent or isn't for particles counts as
// unsupported.
Done check_simulation(const DocVersion& document, const DocArtboard& artboard, const DocLayer& layer,
                      const PartNode& part) {
    const Project& project = document.project;
    const SimContext context = {.view = {},
                                .picture = cpu_colour_source_unsupported,
                                .width = project.width,
                                .height = project.height};
    auto config = TRY(build_sim_config(context, part));
    auto* particles = config ? std::get_if<ParticlesConfig>(&*config) : nullptr;
    if (!particles) return invalid(unsupported(fill("시뮬레이션 {}", part.kind)));

    // A look without a layer passes here. find_missing_textures() is what finds those.
    const std::string texture = particles->look_layer.value_or("");
    if (!texture.empty()) TRY(check_texture_layer(document, artboard, layer, texture));
    if (project.working_space == WorkingSpace::Gamma && !particles->mercury &&
        is_textured(particles->system->look)) {
        return invalid(unsupported("감마 작업 공간의 텍스처 입자"));
    }
    return {};
}

}  // namespace

// Builds the draw list of each enabled shape and tests whether an area of that size can be drawn.
// Shapes with a mesh picture or an expression path are left out, since placeholders would give
// them the wrong bounds. Clouds are left out as well.
Result<void, EngineError> check_drawn_parts(const LayerDraft& draft) {
    const PartNodes shapes = TRY(evaluate_part_list(draft.checked->parts, PartList::Shapes, 0));
    for (const PartNode& shape : enabled(*shapes)) {
        if (shape.kind == cloud_part_kind) continue;
        const StandIns stand_ins = TRY(find_stand_ins(shape));
        if (!stand_ins.suffice || !stand_ins.drawable) continue;
        const Box drawn = drawing_bounds(TRY(shape_parts_to_draw_list(stand_ins.resources, {&shape, 1})));
        // Empty bounds have no area to round, and a shape that draws nothing isn't an error.
        if (!drawn.empty()) TRY(round_draw_area(drawn.width(), drawn.height()));
    }
    return {};
}

// Stops at the first error, so the order decides which one is reported: the fault found earlier in
// the draft, then the evaluation of each list, then masks, shapes and effects.
Result<void, EngineError> check_parts_support(const DocVersion& document, const DocArtboard& artboard,
                                              const LayerDraft& draft) {
    if (draft.part_fault) return fail(*draft.part_fault);
    const CheckedPartLists& parts = draft.checked->parts;
    for (const auto& [list, checked] : parts) TRY(evaluate_part_list(parts, list, 0));
    const PartNodes masks = TRY(evaluate_part_list(parts, PartList::Masks, 0));
    if (!masks->empty()) TRY(read_mask_part({.to_content = {}, .masks = *masks}));

    const PartNodes shapes = TRY(evaluate_part_list(parts, PartList::Shapes, 0));
    for (const PartNode& shape : enabled(*shapes)) {
        if (shape.kind == cloud_part_kind) {
            TRY(check_cloud(shape));
        } else {
            TRY(check_shape(shape));
        }
    }
    const PartNodes effects = TRY(evaluate_part_list(parts, PartList::Effects, 0));
    // Only enabled effects count towards the limit, so a layer may hold more of them as long as
    // the rest are disabled.
    if (size_t(std::ranges::count_if(*effects, &PartNode::enabled)) > max_layer_effects) {
        return invalid("한 레이어의 효과 수 한도를 넘었다");
    }
    for (const PartNode& effect : enabled(*effects)) {
        if (effect.kind.starts_with("sim_")) {
            TRY(check_simulation(document, artboard, *draft.checked->layer, effect));
        }
    }
    return {};
}

}  // namespace stage
