/*
 * Checks how the layers of one artboard refer to each other as parent, mask and clip. The
 * constructor numbers the layers and turns parents and masks into arrays of indices, in which it
 * marks the layers that lie on a ring. check_layer reports what is wrong with a single layer,
 * including those rings, and check_mixed_cycles covers cycles that arise only when all references
 * are taken together. Layers are held by pointer, so the artboard must stay unchanged while the
 * object is in use.
 */
#include "stage-doc/check/references.h"

#include "base/message.h"
#include "base/text/text.h"

namespace stage {
namespace {

const std::string* parent_of(const DocLayer& layer) {
    return layer.parent ? &*layer.parent : nullptr;
}
const std::string* mask_of(const DocLayer& layer) {
    return layer.mask ? &layer.mask->layer : nullptr;
}

}  // namespace

LayerReferences::LayerReferences(const DocArtboard& artboard) : numbers_(artboard.layers.size()) {
    layers_.reserve(artboard.layers.size());
    for (const LayerPtr& layer : artboard.layers) {
        numbers_.put(layer->id, uint32_t(layers_.size()));
        layers_.push_back(layer.get());
    }
    // Needs a second pass, because a layer may refer to one that comes later in the list. If the
    // first of two layers has the second as its parent, parents_ becomes 1, no_node.
    for (const DocLayer* layer : layers_) {
        parents_.push_back(find(parent_of(*layer)));
        masks_.push_back(find(mask_of(*layer)));
    }
    in_parent_cycle_ = find_ring_members(parents_);
    in_mask_cycle_ = find_ring_members(masks_);
}

// A reference that isn't set and one that matches no layer here both give no_node, so callers that
// must tell them apart look at the layer itself.
uint32_t LayerReferences::find(const std::string* id) const {
    return id ? numbers_.find(*id).value_or(no_node) : no_node;
}

void LayerReferences::check_mixed_cycles(Issues& issues) const {
    std::vector<std::vector<uint32_t>> edges(layers_.size());
    for (size_t i = 0; i < layers_.size(); ++i) {
        auto add = [&](uint32_t layer) {
            if (layer != no_node) edges[i].push_back(layer);
        };
        add(parents_[i]);
        add(masks_[i]);
        for (const Clip& clip : layers_[i]->clips) add(find(&clip.layer));
    }
    for (const std::vector<uint32_t>& members : find_strong_components(edges)) {
        auto is_reported = [&](uint32_t member) {
            return in_parent_cycle_[member] || in_mask_cycle_[member];
        };
        // check_layer already reports rings of parents or masks alone, so the whole group is
        // skipped if it touches one. A mixed cycle in the same group shows up only once that ring
        // is gone.
        if (std::ranges::any_of(members, is_reported)) continue;
        std::vector<std::string_view> ids;
        for (uint32_t member : members) ids.push_back(layers_[member]->id);
        // Sorting makes the message, and the layer it is attached to, independent of the order in
        // which members were found.
        std::ranges::sort(ids);
        push_error(
            issues, ids.front(), "mask",
            fill("부모와 마스크가 섞인 순환이다: {}. 클립을 포함한 레이어 참조는 순환할 수 없다", join(ids)));
    }
}

void LayerReferences::check_layer(Issues& issues, const DocLayer& layer,
                                  const std::function<bool(std::string_view)>& is_elsewhere) const {
    for (const Clip& clip : layer.clips) {
        // A clip that names its own layer gets the same error as one that names no layer here.
        if (clip.layer != layer.id && numbers_.contains(clip.layer)) continue;
        push_error(issues, layer.id, "clips",
                   fill("클립은 같은 그림판의 다른 레이어여야 한다 ({})", clip.layer));
    }

    // The layer must belong to this artboard: `self` is used as an index below, and no_node isn't
    // a valid one.
    uint32_t self = find(&layer.id);
    if (layer.parent && !numbers_.contains(*layer.parent)) {
        push_error(issues, layer.id, "parent",
                   fill(is_elsewhere(*layer.parent)
                            ? "부모 {}가 다른 그림판에 있다. 부모는 같은 그림판의 레이어여야 한다"
                            : "없는 부모를 가리킨다: {}",
                        *layer.parent));
    } else if (layer.parent && in_parent_cycle_[self]) {
        push_error(issues, layer.id, "parent", fill("부모 순환이다: {}", cycle_text(layer, parents_)));
    }

    if (!layer.mask) return;
    const std::string& mask = layer.mask->layer;
    // Tested before the ring, so that a layer masking itself gets the plainer message.
    if (mask == layer.id) {
        push_error(issues, layer.id, "mask", "자기 자신을 마스크로 쓸 수 없다");
    } else if (!numbers_.contains(mask)) {
        push_error(issues, layer.id, "mask",
                   fill("마스크 {}가 {}", mask,
                        is_elsewhere(mask) ? "다른 그림판에 있다. 마스크는 같은 그림판의 레이어여야 한다"
                                           : "없는 레이어다"));
    } else if (in_mask_cycle_[self]) {
        push_error(issues, layer.id, "mask", fill("마스크 순환이다: {}", cycle_text(layer, masks_)));
    }
}

// Describes the cycle from the layer back to itself. A long one is cut to what fits in a message.
std::string LayerReferences::cycle_text(const DocLayer& layer, std::span<const uint32_t> next) const {
    std::vector<std::string> ids = {layer.id};
    uint32_t self = find(&layer.id);
    // The layer must lie on a ring of `next`; otherwise the walk could reach no_node and use it as
    // an index. If a leads to b and b back to a, the list becomes a, b, a and the walk stops. On a
    // longer ring it stops one ID past max_shown_chain.
    for (uint32_t at = next[self]; ids.size() <= max_shown_chain; at = next[at]) {
        ids.push_back(layers_[at]->id);
        if (at == self) break;
    }
    return chain_text(ids);
}

}  // namespace stage
