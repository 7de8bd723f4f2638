#include "stage-engine/scene/compare.h"

#include <algorithm>

namespace stage {

namespace {

template <class T, class Equal>
bool same_object_or(const std::shared_ptr<T>& a, const std::shared_ptr<T>& b, Equal equal) {
    return a == b || (a && b && equal(*a, *b));
}

bool same_plane(const LayerPlane& a, const LayerPlane& b) {
    return a.projection.points == b.projection.points && a.projection.matrix == b.projection.matrix &&
           a.view == b.view;
}

bool same_input(const EffectInput& a, const EffectInput& b) {
    return a.name == b.name && a.layer.has_value() == b.layer.has_value() &&
           (!a.layer || compare_layer_samples(*a.layer, *b.layer));
}

bool same_effect(const EffectPass& a, const EffectPass& b) {
    return a.def == b.def && a.grid == b.grid && a.node == b.node;
}
bool same_effect(const ParticlePass& a, const ParticlePass& b) {
    return a.width == b.width && a.height == b.height && a.mercury == b.mercury &&
           same_object_or(a.frame, b.frame, std::equal_to()) &&
           std::ranges::equal(a.inputs, b.inputs, same_input);
}
bool same_effect(const auto&, const auto&) {
    return false;
}

bool same_content(const StagedContent& a, const StagedContent& b) {
    return compare_contents(a.inner, b.inner) && compare_stages(a.stages, b.stages);
}
bool same_content(const GroupContent& a, const GroupContent& b) {
    return a.width == b.width && a.height == b.height &&
           std::ranges::equal(a.layers, b.layers, compare_layer_samples);
}
bool same_content(const PaintContent& a, const PaintContent& b) {
    const auto* colour = std::get_if<SolidFill>(&a.fill);
    const auto* other = std::get_if<SolidFill>(&b.fill);
    return colour && other && colour->color == other->color && a.width == b.width && a.height == b.height;
}
bool same_content(const PictureContent& a, const PictureContent& b) {
    return a.picture.same_as(b.picture);
}
bool same_content(const auto&, const auto&) {
    return false;
}

}  // namespace

bool compare_contents(const ContentPtr& a, const ContentPtr& b) {
    return a == b || std::visit([](const auto& one, const auto& other) { return same_content(one, other); },
                                a->kind, b->kind);
}

bool compare_effect_nodes(const EffectNode& a, const EffectNode& b) {
    return &a == &b || std::visit([](const auto& one, const auto& other) { return same_effect(one, other); },
                                  a.kind, b.kind);
}

bool compare_stages(const Stages& a, const Stages& b) {
    const auto same_node = [](const auto& one, const auto& other) {
        return same_object_or(one, other, compare_effect_nodes);
    };
    const auto same_matte = [](const LayerMatte& one, const LayerMatte& other) {
        return one.mode == other.mode && compare_layer_samples(one.layer, other.layer);
    };
    const auto same_masks = [](const MaskSet& one, const MaskSet& other) {
        return one.to_content == other.to_content && one.masks == other.masks && one.paths.empty() &&
               other.paths.empty();
    };
    const bool moves = std::ranges::any_of(a.effects, [](const auto& node) { return time_driven(*node); });
    return a.continuous == b.continuous && a.adjustment == b.adjustment &&
           (!moves || a.effect_time == b.effect_time) && same_object_or(a.plane, b.plane, same_plane) &&
           same_object_or(a.masks, b.masks, same_masks) &&
           std::ranges::equal(a.effects, b.effects, same_node) &&
           std::ranges::equal(a.mattes, b.mattes, same_matte);
}

bool compare_layer_samples(const SceneLayer& a, const SceneLayer& b) {
    return a.transform == b.transform && a.opacity == b.opacity && a.blend == b.blend &&
           a.blend_seed == b.blend_seed && a.additive == b.additive && a.preserve_alpha == b.preserve_alpha &&
           compare_contents(a.content, b.content);
}

}  // namespace stage
