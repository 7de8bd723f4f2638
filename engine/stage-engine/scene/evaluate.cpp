/*
 * Evaluates layers from the document into scene nodes, recursively through groups, artboards and
 * mattes. For one layer, the surrounding groups are placed, the content is built, and then masks,
 * effects, the 3D plane and mattes are attached as stages. Results shared within one moment, such
 * as mattes, effect inputs and group transforms, are kept in the Moment. Others are kept in the
 * document's caches, where an equal result is replaced by the older object so that work based on
 * it stays usable. The depth in the scope limits nesting and is what ends a cycle of mattes.
 */
#include "stage-engine/scene/evaluate.h"

#include <algorithm>

#include "base/message.h"
#include "stage-core/limits.h"
#include "stage-engine/scene/compare.h"
#include "stage-engine/scene/effects/effect_graph.h"
#include "stage-engine/scene/frame_blend.h"
#include "stage-engine/scene/space/space.h"
#include "stage-engine/scene/stages.h"
#include "stage-engine/scene/still.h"

namespace stage {

namespace {

// How the groups around a layer move and fade it. Each group is evaluated only once.
Result<LayerTransform, EngineError> place_groups(const LayerScope& scope, GroupMoment* groups) {
    // Walks outwards to the nearest group that is already placed, then back inwards. If A is in B
    // and B is in C, and C is placed, `unknown` is {A, B}, and B is placed before A because A
    // needs its result.
    std::vector<GroupMoment*> unknown;
    for (; groups && !groups->placed; groups = groups->outer) unknown.push_back(groups);
    LayerTransform all = groups ? *groups->placed : LayerTransform();
    for (size_t i = unknown.size(); i-- > 0;) {
        const EvaluatedLayerProps props =
            TRY(evaluate_layer_props(scope.document, *unknown[i]->group, scope.moment.local));
        const LayerTransform one = TRY(compute_layer_transform(props));
        // The outer transform stands on the left, so the inner one applies first. Two groups at
        // opacity 0.5 give 0.25.
        all = {all.transform * one.transform, all.opacity * one.opacity};
        unknown[i]->placed = all;
    }
    return all;
}

std::shared_ptr<const LayerPickInfo> pick_info(const LayerEntry& entry, const LayerPicture& picture) {
    // Goes from the layer's space to that of its content, the reverse of the placement. The anchor
    // is converted with it too.
    const Affine to_content = inverse(picture.content.placement);
    LayerPickInfo info = {.layer = entry.layer->layer->id,
                          .groups = entry.groups ? entry.groups->chain : nullptr,
                          .anchor = to_content * picture.anchor,
                          .to_content = to_content,
                          .locked = entry.layer->layer->locked};
    info.locked |= info.groups && info.groups->locked;
    return std::make_shared<const LayerPickInfo>(std::move(info));
}

// A layer with a stencil mode cuts a hole through which others can be seen, even if it draws nothing itself.
std::optional<SceneLayer> invisible_layer(const DocLayer& layer) {
    if (!is_stencil(layer.blend)) return std::nullopt;
    return make_empty_layer_node(layer.blend);
}

// Builds what the scene needs to draw a layer: its content, transform, opacity and blend mode.
Result<std::optional<SceneLayer>, EngineError> evaluate_layer_node(const LayerScope& scope,
                                                                   const LayerEntry& entry) {
    const DocLayer& layer = *entry.layer->layer;
    // Groups come first, so that no content is built for a layer inside an invisible group.
    const LayerTransform groups = TRY(place_groups(scope, entry.groups));
    if (groups.invisible()) return invisible_layer(layer);
    const std::optional<LayerPicture> picture = TRY(build_blended_content(scope, *entry.layer));
    if (!picture) return invisible_layer(layer);
    // Read from right to left, a point goes from the content to the layer, then to the innermost
    // group or parent, then out through the groups.
    const SceneLayer node = {
        .transform = groups.transform * picture->placed.transform * picture->content.placement,
        .pick = pick_info(entry, *picture),
        .content = picture->content.content,
        .opacity = groups.opacity * picture->placed.opacity,
        .blend = layer.blend};
    // Checked before the determinant, which means nothing for infinite or undefined values.
    if (!is_finite(node.transform)) return invalid(fill("{}의 변형이 너무 크다", layer.id));
    if (node.opacity == 0 || node.transform.determinant() == 0) return invisible_layer(layer);
    return node;
}

// Several layers can have the same matte, which is evaluated only once. If a matte draws nothing, it hides
// everything.
Result<SceneLayer, EngineError> evaluate_matte(const LayerScope& scope, std::string_view id,
                                               const CheckedLayer* surface) {
    const std::optional<LayerEntry> entry = TRY(find_layer_entry(scope.document, scope.moment, id, surface));
    if (!entry) return make_empty_layer_node();
    auto known = scope.moment.mattes.find(entry->layer);
    if (known == scope.moment.mattes.end()) {
        // One level deeper, so that mattes that refer to each other reach max_nesting and fail
        // instead of recursing forever.
        const LayerScope inner = {scope.document, scope.moment, scope.depth + 1};
        std::optional<SceneLayer> matte = TRY(evaluate_layer(inner, *entry, surface));
        // Evaluating the matte may have added others to the map, so the iterator is taken from
        // emplace and not from the earlier search. A matte that doesn't show is stored as well, so
        // it isn't evaluated again.
        known = scope.moment.mattes.emplace(entry->layer, std::move(matte)).first;
    }
    return known->second.value_or(make_empty_layer_node());
}

Result<std::vector<LayerMatte>, EngineError> evaluate_mattes(const LayerScope& scope, const DocLayer& layer,
                                                             const CheckedLayer* surface) {
    std::vector<LayerMatte> mattes;
    // The cast keeps the number, so the mask's modes need the same values as those of MatteMode.
    if (layer.mask)
        mattes.push_back(
            {TRY(evaluate_matte(scope, layer.mask->layer, surface)), MatteMode(layer.mask->mode)});
    for (const Clip& clip : layer.clips)
        mattes.push_back({TRY(evaluate_matte(scope, clip.layer, surface)),
                          clip.inverted ? MatteMode::AlphaInverted : MatteMode::Alpha});
    return mattes;
}

std::shared_ptr<const MaskSet> build_mask_set(LayerMemory& memory, const PartNodes& masks,
                                              const LayerPickInfo* pick) {
    // No set is made if there are no masks or all are disabled. Otherwise the set holds the
    // disabled ones too, so its readers have to check `enabled`.
    if (std::ranges::none_of(*masks, &PartNode::enabled)) return nullptr;
    const Affine to_content = pick ? pick->to_content : Affine();
    // Both the masks and the transform must match, since the set contains both. An equal set keeps
    // its old object.
    if (!memory.masks || memory.masks->to_content != to_content || memory.masks->masks != *masks)
        memory.masks = std::make_shared<const MaskSet>(MaskSet{to_content, *masks});
    return memory.masks;
}

// If the picture stays the same, keeps its old object and so everything that was drawn from it.
void keep_staged_content(LayerMemory& memory, SceneLayer& node) {
    if (std::holds_alternative<StagedContent>(node.content->kind))
        node.content = keep_content(memory.staged, std::move(node.content));
}

Result<std::optional<SceneLayer>, EngineError> evaluate_with_stages(const LayerScope& scope,
                                                                    const LayerEntry& entry,
                                                                    const CheckedLayer* surface) {
    const DocLayer& layer = *entry.layer->layer;
    auto mattes = TRY(evaluate_mattes(scope, layer, surface));
    Stages stages = {.effect_time = scope.moment.local,
                     .masks = {},
                     .effects = {},
                     .plane = {},
                     .mattes = std::move(mattes),
                     .continuous = layer.continuous_raster,
                     .adjustment = layer.adjustment};
    const CheckedPartLists& parts = entry.layer->parts;
    const PartNodes masks = TRY(evaluate_part_list(parts, PartList::Masks, scope.moment.local));
    std::optional<SceneLayer> node = TRY(evaluate_layer_node(scope, entry));
    // A hidden layer ends here, before its effects are built. A stencil layer that draws nothing
    // goes on with an empty node, which has no pick info, so its masks get the identity transform.
    if (!node) return std::nullopt;

    LayerMemory& memory = scope.document.caches.layers[layer.id];
    const PartNodes effects = TRY(evaluate_part_list(parts, PartList::Effects, scope.moment.local));
    stages.masks = build_mask_set(memory, masks, node->pick.get());
    // Effects get the bounds of the node as it is before any stage is attached.
    stages.effects = TRY(build_effect_nodes(scope, *entry.layer, *effects, measure_layer_node(*node)));
    if (layer.transform_3d) {
        stages.plane = TRY(stand_in_space(scope, *layer.transform_3d, *node));
        if (!stages.plane) return std::nullopt;
    }
    SceneLayer staged = TRY(attach_layer_stages(*std::move(node), std::move(stages)));
    keep_staged_content(memory, staged);
    return staged;
}

}  // namespace

SceneLayer make_empty_layer_node(BlendMode blend) {
    // Shared by all calls, so that empty layers have the same content object and compare as equal
    // by pointer.
    static const ContentPtr nothing = std::make_shared<const LayerContent>(GroupContent{1, 1, {}});
    return {.content = nothing, .opacity = blend == BlendMode::Normal ? 1.0f : 0.0f, .blend = blend};
}

Result<std::optional<SceneLayer>, EngineError> evaluate_layer(const LayerScope& scope,
                                                              const LayerEntry& entry,
                                                              const CheckedLayer* surface) {
    if (scope.depth > max_nesting) return invalid("매트 또는 그림판 중첩이 너무 깊다");
    // Looked up before mattes, masks and effects, all of which a still layer skips. A result of
    // nothing is also passed on to be kept.
    if (const StillLayer* still = find_still_layer(scope, entry)) return still->node;
    std::optional<SceneLayer> node = TRY(evaluate_with_stages(scope, entry, surface));
    keep_still_layer(scope, entry, node);
    return node;
}

Result<std::optional<SceneLayer>, EngineError> evaluate_effect_input(const LayerScope& scope,
                                                                     std::string_view id) {
    const CheckedLayer* layer = TRY(find_input_layer(scope.document, scope.moment, id));
    if (!layer) return std::nullopt;
    if (const auto known = scope.moment.inputs.find(layer); known != scope.moment.inputs.end())
        return known->second;
    // Takes the content alone, without the layer's transform, opacity, masks or effects. Effects
    // are therefore not evaluated here, and two layers whose effects read each other don't
    // recurse.
    const std::optional<LayerPicture> picture =
        TRY(build_blended_content({scope.document, scope.moment, 0, true}, *layer));
    std::optional<SceneLayer> input;
    if (picture) input = SceneLayer{.content = picture->content.content};
    return scope.moment.inputs.emplace(layer, std::move(input)).first->second;
}

Result<std::vector<SceneLayer>, EngineError> build_layer_group(const LayerScope& scope,
                                                               const CheckedLayer* group) {
    if (scope.depth > max_nesting) return invalid("그룹 중첩이 너무 깊다");
    std::vector<SceneLayer> layers;
    // A null group stands for the top level of the artboard. The order of the entries is kept, and
    // layers that don't show are left out.
    const auto shown = scope.moment.shown.find(group);
    if (shown == scope.moment.shown.end()) return layers;
    layers.reserve(shown->second.size());
    for (const LayerEntry& entry : shown->second)
        if (std::optional<SceneLayer> layer = TRY(evaluate_layer(scope, entry, group)))
            layers.push_back(*std::move(layer));
    return layers;
}

Result<std::vector<SceneLayer>, EngineError> build_artboard_layers(PreparedDocument& document,
                                                                   const ArtboardContext& context,
                                                                   uint32_t depth) {
    if (depth > max_nesting) return invalid("그림판 중첩이 너무 깊다");
    // The Moment lives for this call, and the mattes and inputs remembered in it go with it.
    Moment moment = TRY(collect_layer_entries(document, context));
    return build_layer_group({document, moment, depth}, nullptr);
}

Result<ContentPtr, EngineError> build_artboard_content(PreparedDocument& document,
                                                       const ArtboardContext& context, uint32_t depth,
                                                       std::array<ContentPtr, 2>& kept) {
    const DocArtboard& artboard = *context.artboard;
    // The key includes the artboard's address, so a different object isn't matched even if its
    // contents are equal. Content built at depth 2 serves a request at depth 1, but one at depth 5
    // builds it again.
    ShownArtboard& shown = document.shown_artboards[{&artboard, context.frame, context.offset, context.time}];
    // Evaluated again if nested deeper than before, since that may exceed the limit.
    if (!shown.content || shown.depth < depth) {
        std::vector<SceneLayer> layers = TRY(build_artboard_layers(document, context, depth));
        shown.content = std::make_shared<const LayerContent>(
            GroupContent{artboard.width, artboard.height, std::move(layers)});
        shown.depth = depth;
    }
    // The kept object is also stored back, so that later requests at this time get the same
    // pointer.
    return shown.content = keep_content(kept, shown.content);
}

}  // namespace stage
