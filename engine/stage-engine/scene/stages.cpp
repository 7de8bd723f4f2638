/*
 * Wraps a layer's content together with the stages that work on its picture, and refuses
 * combinations that can't be drawn. A layer holds at most one such wrapper, so stages_of only has
 * to look at the outermost content.
 */
#include "stage-engine/scene/stages.h"

#include <algorithm>

#include "stage-engine/error.h"
#include "stage-engine/scene/effects/effect_nodes.h"

namespace stage {

// The result refers into the content, or to one shared empty object, so it must not outlive the
// content.
const Stages& stages_of(const LayerContent& content) {
    static const Stages none;
    const auto* staged = std::get_if<StagedContent>(&content.kind);
    return staged ? staged->stages : none;
}

bool reads_backdrop(const Stages& stages) {
    return stages.adjustment ||
           std::ranges::any_of(stages.effects, [](const auto& node) { return wants_backdrop(*node); });
}

bool is_vector_or_group(const LayerContent& content) {
    return std::holds_alternative<VectorContent>(content.kind) ||
           std::holds_alternative<CompositionContent>(content.kind) ||
           std::holds_alternative<GroupContent>(content.kind);
}

Result<SceneLayer, EngineError> attach_layer_stages(SceneLayer layer, Stages stages) {
    if (stages.plane && reads_backdrop(stages)) return invalid(refusal::plane_with_backdrop);
    // Mattes are left out here on purpose of the next check: they need the wrapper, but may be
    // combined with continuous.
    const bool changes_picture = stages.masks || !stages.effects.empty() || stages.plane || stages.adjustment;
    if (stages.continuous && (changes_picture || !is_vector_or_group(*layer.content)))
        return invalid(refusal::continuous_with_work);
    if (!changes_picture && !stages.continuous && stages.mattes.empty()) return layer;
    // Wrapping twice would hide the inner stages from stages_of.
    if (std::holds_alternative<StagedContent>(layer.content->kind))
        return invalid("한 레이어의 연산은 Stages 하나에 순서대로 넣어야 한다");
    layer.content = std::make_shared<const LayerContent>(StagedContent{layer.content, std::move(stages)});
    return layer;
}

}  // namespace stage
