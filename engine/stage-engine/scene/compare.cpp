/*
 * Compares two trees of layers from the top down and stops at the first difference. Layers lead to
 * contents, contents to stages, and effects and mattes lead back to layers, so the functions call
 * each other recursively. Shared pointers are compared first, which saves going into parts that
 * both trees have in common. The answer may be no for things that look alike, since some kinds
 * count as equal only if they are the same object.
 */
#include "stage-engine/scene/compare.h"

#include <algorithm>
#include <set>

namespace stage {

namespace {

template <class T, class Equal>
bool same_object_or(const std::shared_ptr<T>& a, const std::shared_ptr<T>& b, Equal equal) {
    // Two null pointers are equal, and a single null differs from any object.
    return a == b || (a && b && equal(*a, *b));
}

bool same_plane(const LayerPlane& a, const LayerPlane& b) {
    return a.projection.points == b.projection.points && a.projection.matrix == b.projection.matrix &&
           a.view == b.view;
}

bool same_masks(const MaskSet& a, const MaskSet& b) {
    // Sets with paths never compare equal here. They match only as the same object, which
    // same_object_or finds out before calling this.
    return a.to_content == b.to_content && a.masks == b.masks && a.paths.empty() && b.paths.empty();
}

// Layers can refer to each other so that the same pair comes up again and again. A pair that was found equal
// isn't compared again.
struct Comparison {
    // Holds plain pointers, so it must not outlive the layers. Unequal pairs needn't be kept,
    // because one difference makes the whole comparison false. Without the set, 20 nested groups
    // that each show the next one twice would need about a million comparisons at the bottom.
    std::set<std::pair<const LayerContent*, const LayerContent*>> equal = {};

    bool compare_layers(const SceneLayer& a, const SceneLayer& b) {
        return a.transform == b.transform && a.opacity == b.opacity && a.blend == b.blend &&
               a.blend_seed == b.blend_seed && a.additive == b.additive &&
               a.preserve_alpha == b.preserve_alpha && compare_contents(a.content, b.content);
    }

    bool compare_contents(const ContentPtr& a, const ContentPtr& b) {
        if (a == b || equal.contains({a.get(), b.get()})) return true;
        const auto same = [this](const auto& one, const auto& other) { return same_content(one, other); };
        // Contents of different kinds reach the general overload, which returns false.
        if (!std::visit(same, a->kind, b->kind)) return false;
        equal.emplace(a.get(), b.get());
        return true;
    }

    bool compare_stages(const Stages& a, const Stages& b) {
        const auto same_node = [this](const auto& one, const auto& other) {
            return same_object_or(one, other, [this](const EffectNode& x, const EffectNode& y) {
                return std::visit([this](const auto& p, const auto& q) { return same_effect(p, q); }, x.kind,
                                  y.kind);
            });
        };
        const auto same_matte = [this](const LayerMatte& one, const LayerMatte& other) {
            return one.mode == other.mode && compare_layers(one.layer, other.layer);
        };
        // The time matters only if an effect depends on it, so unmoving effects at 1 s and 2 s can
        // be equal. Looking at one side is enough, as the effects must match below anyway.
        const bool moves =
            std::ranges::any_of(a.effects, [](const auto& node) { return time_driven(*node); });
        return a.continuous == b.continuous && a.adjustment == b.adjustment &&
               (!moves || a.effect_time == b.effect_time) && same_object_or(a.plane, b.plane, same_plane) &&
               same_object_or(a.masks, b.masks, same_masks) &&
               std::ranges::equal(a.effects, b.effects, same_node) &&
               std::ranges::equal(a.mattes, b.mattes, same_matte);
    }

    bool same_effect(const EffectPass& a, const EffectPass& b) {
        return a.def == b.def && a.grid == b.grid && a.node == b.node;
    }
    bool same_effect(const ParticlePass& a, const ParticlePass& b) {
        const auto same_input = [this](const EffectInput& one, const EffectInput& other) {
            // The values are compared only after both sides are known to have a layer or to have
            // none.
            return one.name == other.name && one.layer.has_value() == other.layer.has_value() &&
                   (!one.layer || compare_layers(*one.layer, *other.layer));
        };
        return a.width == b.width && a.height == b.height && a.mercury == b.mercury &&
               same_object_or(a.frame, b.frame, std::equal_to()) &&
               std::ranges::equal(a.inputs, b.inputs, same_input);
    }
    // Chosen for mixed pairs and for any kind without an overload of its own, so a new kind counts
    // as different until it gets one.
    bool same_effect(const auto&, const auto&) { return false; }

    bool same_content(const StagedContent& a, const StagedContent& b) {
        return compare_contents(a.inner, b.inner) && compare_stages(a.stages, b.stages);
    }
    bool same_content(const GroupContent& a, const GroupContent& b) {
        const auto same = [this](const auto& one, const auto& other) { return compare_layers(one, other); };
        return a.width == b.width && a.height == b.height && std::ranges::equal(a.layers, b.layers, same);
    }
    bool same_content(const PaintContent& a, const PaintContent& b) {
        const auto* colour = std::get_if<SolidFill>(&a.fill);
        const auto* other = std::get_if<SolidFill>(&b.fill);
        // Gradients are never equal here, even with the same stops.
        return colour && other && colour->color == other->color && a.width == b.width && a.height == b.height;
    }
    bool same_content(const PictureContent& a, const PictureContent& b) {
        return a.picture.same_as(b.picture);
    }
    bool same_content(const auto&, const auto&) { return false; }
};

}  // namespace

bool compare_contents(const ContentPtr& a, const ContentPtr& b) {
    return Comparison().compare_contents(a, b);
}

bool compare_layer_samples(const SceneLayer& a, const SceneLayer& b) {
    return Comparison().compare_layers(a, b);
}

}  // namespace stage
