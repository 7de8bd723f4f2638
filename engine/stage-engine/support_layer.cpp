/*
 * Decides whether a drafted layer uses only what the engine can draw, and reports what it can't as
 * issues. check_layer_support looks at the layer's own fields first, such as continuous raster,
 * clips, time and the kinds of its parts. If the parts need a closer look, check_parts evaluates
 * their lists and goes into masks, shapes and simulation effects. The checks of fields each add
 * their own issue and go on, while check_parts stops at its first error, which becomes one issue
 * of the layer.
 */
#include <algorithm>
#include <ranges>

#include "base/message.h"
#include "stage-anim/expr/expr.h"
#include "stage-core/id.h"
#include "stage-engine/render/masks.h"
#include "stage-engine/support.h"
#include "stage-engine/support_rules.h"
#include "stage-kinds/effects.h"
#include "stage-shape/tree.h"

namespace stage {
namespace {

constexpr size_t max_layer_effects = 64;

// What is known of the layer that is checked.
struct LayerCheck {
    const DocVersion& document;
    const DocArtboard& artboard;
    const LayerDraft& draft;
    const DocLayer& layer;
};

// Gives a filtered view into the list, not a copy, so the list must outlive the result.
template <class Parts>
auto enabled(const Parts& parts) {
    return std::views::filter(parts, [](const auto& part) { return part.enabled; });
}

// A list that the layer lacks counts as empty, and disabled parts are never shown to matches.
bool has_enabled_part(const DocLayer& layer, PartList list, auto&& matches) {
    auto parts = layer.parts.find(list);
    return parts != layer.parts.end() && std::ranges::any_of(enabled(parts->second), matches);
}

// Any enabled effect or mask rules out continuous raster, but shapes, animators and modifiers do
// so only with an enabled cloud_3d part.
bool mixes_continuous_raster(const DocLayer& layer) {
    auto any = [](const Part&) { return true; };
    auto is_cloud = [](const Part& part) { return part.kind == "cloud_3d"; };
    return layer.continuous_raster && (layer.adjustment || has_enabled_part(layer, PartList::Effects, any) ||
                                       has_enabled_part(layer, PartList::Masks, any) ||
                                       has_enabled_part(layer, PartList::Shapes, is_cloud) ||
                                       has_enabled_part(layer, PartList::Animators, is_cloud) ||
                                       has_enabled_part(layer, PartList::Modifiers, is_cloud));
}

// A group without a picture of its own.
bool is_pass_through(const DocVersion& document, std::string_view id) {
    // An unknown ID gives false, so a missing clip or matte layer isn't reported as a pass-through
    // group.
    const DocLayer* layer = find_layer(document, id);
    return layer && layer_type(layer->kind) == LayerType::Group && !group_needs_surface(*layer);
}

// Only groups and still images lack a time of their own. A layer that isn't media, or whose media
// can't be found, ends up with a null media and counts as having one.
bool has_own_time(const LayerCheck& check) {
    if (layer_type(check.layer.kind) == LayerType::Group) return false;
    auto* shown = std::get_if<layer_kind::Media>(&check.layer.kind);
    const DocMedia* media = shown ? find_media(check.document, shown->media) : nullptr;
    return !media || media->kind != MediaKind::Image;
}

bool is_supported_kind(std::string_view kind) {
    return kind.starts_with("sim_") || kind == "shape" || kind.starts_with("shape_") || kind == "path_mask" ||
           kind == "cloud_3d" || find_effect_def(kind);
}

// ---- Parts

using Done = Result<void, EngineError>;

// Whether the shape needs something that only a frame has: then it can't be checked before.
Result<bool, EngineError> check_shape_node(const PartNode& node) {
    // Stays true once set: an expression path whose image is empty still gives true at the early
    // return below.
    bool is_bound = false;
    if (node.kind == "shape_expression") {
        ExpressionPathSettings path = TRY(check_expression_path_part(node));
        for (std::string_view text : {path.x, path.y}) {
            if (auto parsed = parse_anim_expr(text); !parsed) {
                return invalid(fill("도형 {}의 식 오류. {}", node.id, fmt_motion_error(parsed.error())));
            }
        }
        is_bound = true;
    }
    if (node.props.contains("image")) {
        auto image = part_prop_text(node, "image");
        if (!image) return invalid(fmt_part_prop_error(image.error()));
        if (image->empty()) return is_bound;  // no picture is wanted
        if (auto id = check_id(std::string(*image)); !id) {
            return invalid(fill("도형 {}의 원본 ID 오류. {}", node.id, fmt_id_error(id.error())));
        }
        is_bound = true;
    }
    return is_bound;
}

// Visits the shape and its enabled descendants with a stack of its own; a disabled child hides
// everything below it. The walk doesn't stop at the first node that needs a frame, since the
// expressions and image IDs of the others must still be checked. One such node is enough to skip
// check_shape_parts_supported for the whole shape.
Done check_shape(const PartNode& shape) {
    bool is_bound = false;
    std::vector<const PartNode*> waiting = {&shape};
    while (!waiting.empty()) {
        const PartNode& node = *waiting.back();
        waiting.pop_back();
        is_bound |= TRY(check_shape_node(node));
        for (const PartNode& child : enabled(node.children)) waiting.push_back(&child);
    }
    if (!is_bound) TRY(check_shape_parts_supported(shape));
    return {};
}

Done check_simulation(const LayerCheck& check, const PartNode& part) {
    const Project& project = check.document.project;
    const SimContext context = {.view = {},
                                .picture = cpu_colour_source_unsupported,
                                .width = project.width,
                                .height = project.height};
    auto config = TRY(build_sim_config(context, part));
    // A missing config and one of another simulation both leave this null, so they are refused
    // alike.
    auto* particles = config ? std::get_if<ParticlesConfig>(&*config) : nullptr;
    if (!particles) return invalid(unsupported(fill("시뮬레이션 {}", part.kind)));

    const std::string id = particles->look_layer.value_or("");
    if (id.empty()) return {};
    auto place = find_layer_place(check.document.project, check.document.index, id);
    // An unknown ID leaves holder null, which ends the test below before place is read. Artboards
    // are compared by address, so check.artboard must be the element of project.artboards itself
    // and not a copy.
    const DocArtboard* holder = place ? &project.artboards[place->artboard] : nullptr;
    if (holder != &check.artboard || id == check.layer.id ||
        layer_type(holder->layers[place->layer]->kind) == LayerType::Group) {
        return invalid(fill("입자가 참조한 레이어 {}가 없거나 자기 자신이다", id));
    }
    return {};
}

Done check_parts(const LayerCheck& check) {
    if (check.draft.part_fault) return fail(*check.draft.part_fault);
    const CheckedPartLists& parts = check.draft.checked->parts;
    // Evaluates each list just for its errors, including those that the steps below don't look at,
    // such as animators.
    for (const auto& [list, checked] : parts) TRY(evaluate_part_list(parts, list, 0));
    const PartNodes masks = TRY(evaluate_part_list(parts, PartList::Masks, 0));
    if (!masks->empty()) TRY(read_mask_part({.to_content = {}, .masks = *masks}));

    const PartNodes shapes = TRY(evaluate_part_list(parts, PartList::Shapes, 0));
    for (const PartNode& shape : enabled(*shapes)) {
        if (shape.kind != "cloud_3d") TRY(check_shape(shape));
    }
    const PartNodes effects = TRY(evaluate_part_list(parts, PartList::Effects, 0));
    // Disabled effects don't count: 64 enabled ones pass, 65 are refused.
    if (size_t(std::ranges::count_if(*effects, &PartNode::enabled)) > max_layer_effects) {
        return invalid("한 레이어의 효과 수 한도를 넘었다");
    }
    for (const PartNode& effect : enabled(*effects)) {
        if (effect.kind.starts_with("sim_")) TRY(check_simulation(check, effect));
    }
    return {};
}

}  // namespace

std::string unsupported(std::string_view feature) {
    return fill("아직 지원하지 않음. {}", feature);
}

Result<LinearPicture, SimError> cpu_colour_source_unsupported(std::string_view) {
    return sim_fail("아직 지원하지 않음. 원본의 CPU 색을 읽는 입자 효과");
}

void check_layer_support(Issues& issues, const DocVersion& document, const DocArtboard& artboard,
                         const LayerDraft& draft) {
    // The draft must hold a checked layer, since this is read without a test.
    const DocLayer& layer = *draft.checked->layer;
    const LayerCheck check = {document, artboard, draft, layer};
    auto refuse = [&](std::string message) { push_error(issues, layer.id, {}, std::move(message)); };

    if (mixes_continuous_raster(layer)) {
        refuse(unsupported("연속 래스터화와 같은 레이어의 조정·효과·경로 마스크·3D 구름"));
    }
    const LayerType type = layer_type(layer.kind);
    if (type == LayerType::Cloud) refuse(unsupported("cloud 레이어"));
    if (type == LayerType::Group && layer.adjustment) refuse(unsupported("그룹 조정"));
    auto shows_nothing = [&](const Clip& clip) { return is_pass_through(document, clip.layer); };
    if (std::ranges::any_of(layer.clips, shows_nothing)) {
        refuse(unsupported("통과 그룹을 클립 원본으로 쓰기(그룹에 isolate를 켠다)"));
    }
    if (draft.time_fault) {
        refuse(fmt_engine_error(*draft.time_fault));
    } else if (draft.checked->time && !has_own_time(check)) {
        refuse(unsupported("그룹 또는 정지 이미지의 시간 설정"));
    }
    bool has_parts = false;
    for (const auto& [list, parts] : layer.parts) {
        // Counts disabled parts as well, so a layer with only those can still go to check_parts.
        has_parts |= !parts.empty();
        for (const Part& part : enabled(parts)) {
            if (is_supported_kind(part.kind)) continue;
            push_error(issues, part.id, {}, unsupported(fill("레이어 {}의 부품 {}", layer.id, part.kind)));
        }
    }
    // Simulations name other layers.
    const bool must_check_parts =
        !draft.is_known || has_enabled_part(layer, PartList::Effects,
                                            [](const Part& part) { return part.kind.starts_with("sim_"); });
    // A draft marked as known skips check_parts unless it has an enabled sim_ effect: the layer
    // that such an effect names can change while this one stays the same.
    if (has_parts && must_check_parts) {
        if (auto done = check_parts(check); !done) refuse(fmt_engine_error(done.error()));
    }
    if (layer.mask && is_pass_through(document, layer.mask->layer)) {
        refuse(unsupported("통과 그룹을 매트 원본으로 쓰기(그룹에 isolate를 켠다)"));
    }
}

}  // namespace stage
