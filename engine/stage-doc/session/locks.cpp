/*
 * Decides whether a new version of a document may replace the old one in spite of its locks. Both
 * versions are laid out as numbered lists of layers, over which `find_nearest` hands a lock down
 * from a layer to its descendants. The old layers are then searched for what was lost or altered
 * under a lock, the new ones for what was put under it. The first violation ends the check and is
 * returned with the ID of the object and that of the lock.
 */
#include "stage-doc/session/locks.h"

#include "stage-doc/check/cycles.h"
#include "stage-doc/check/name_table.h"
#include "stage-doc/records/find.h"

namespace stage {
namespace {

// All layers of a document, with the way up through their parents.
class Layers {
  public:
    // A layer's number is its place in `layers_`. The list holds pointers into the project, which
    // must outlive this object and stay unchanged.
    explicit Layers(const Project& project) : project_(project) {
        for (const DocArtboard& artboard : project.artboards) {
            for (const LayerPtr& layer : artboard.layers) {
                numbers_.put(layer->id, uint32_t(layers_.size()));
                layers_.push_back({layer.get(), &artboard});
            }
        }
    }

    struct Placed {
        const DocLayer* layer;
        const DocArtboard* artboard;
    };
    const Project& project() const { return project_; }
    std::span<const Placed> all() const { return layers_; }
    const Placed* find(std::string_view id) const {
        auto number = numbers_.find(id);
        return number ? &layers_[*number] : nullptr;
    }

    // For each layer, finds the nearest one that meets the condition: itself, an ancestor or nullptr. Asks
    // each layer only once.
    template <class Condition>
    std::vector<const DocLayer*> find_nearest(Condition&& condition) const {
        std::vector<const DocLayer*> nearest(layers_.size());
        std::vector<bool> known(layers_.size());
        std::vector<uint32_t> way;
        for (uint32_t start = 0; start < layers_.size(); ++start) {
            uint32_t at = start;
            // Climbs until the top or a layer that is already known. Layers are marked on the way
            // up, so a cycle of parents ends the climb too.
            for (way.clear(); at != no_node && !known[at]; at = parent_of(at)) {
                known[at] = true;
                way.push_back(at);
            }
            const DocLayer* found = at == no_node ? nullptr : nearest[at];
            // Goes back down, so a nearer match replaces a higher one. If c is in b, b in a, and
            // both a and b match, then a gets a, b gets b and c gets b.
            for (; !way.empty(); way.pop_back()) {
                const DocLayer* layer = layers_[way.back()].layer;
                if (condition(*layer)) found = layer;
                nearest[way.back()] = found;
            }
        }
        return nearest;
    }

  private:
    uint32_t parent_of(uint32_t number) const {
        const auto& parent = layers_[number].layer->parent;
        // A parent that doesn't exist ends the way up, as if the layer had none.
        return parent ? numbers_.find(*parent).value_or(no_node) : no_node;
    }

    const Project& project_;
    std::vector<Placed> layers_;
    NameTable numbers_;
};

bool is_locked(const Layers& layers, std::string_view id) {
    const Layers::Placed* placed = layers.find(id);
    return placed && placed->layer->locked;
}

bool layer_matches(const Layers& before, const Layers& after, std::string_view id) {
    const Layers::Placed *old = before.find(id), *now = after.find(id);
    if (!old || !now) return false;
    if (old->layer == now->layer && old->artboard->id == now->artboard->id) return true;
    auto members = [](const Layers::Placed& placed) {
        const DocLayer& l = *placed.layer;
        // `locked` isn't compared, so a layer under a lock may have its own lock set or released.
        return std::tie(placed.artboard->id, l.id, l.name, l.kind, l.range, l.parent, l.visible, l.blend,
                        l.mask, l.props, l.channels, l.char_channels, l.text_styles, l.parts);
    };
    return members(*old) == members(*now);
}

// The font that a family name refers to; if there is none, the first font.
const DocFont* find_font(const Project& project, const PropMap& props) {
    // Without a name, or with an empty one, the loop returns the first font at once. A name that
    // no font has gives nullptr.
    auto* family = std::get_if<std::string>(props.get("font.family"));
    bool named = family && !family->empty();
    for (const DocFont& font : project.fonts) {
        if (!named || font.family == *family) return &font;
    }
    return nullptr;
}

bool is_same(const auto* a, const auto* b) {
    // Two missing objects count as the same, a missing and a present one don't.
    return a && b ? *a == *b : a == b;
}

bool has_same_fonts(const Project& before, const Project& after, const DocLayer& layer) {
    auto same = [&](const PropMap& props) {
        return is_same(find_font(before, props), find_font(after, props));
    };
    if (!same(layer.props)) return false;
    // A style without a family of its own needs no look, since the layer's font has just been
    // compared.
    return std::ranges::all_of(layer.text_styles, [&](const TextStyleRange& style) {
        return !std::get_if<std::string>(style.props.get("font.family")) || same(style.props);
    });
}

// Anything that a protected layer shows must stay the same too.
Result<void, EditError> check_protected(const Layers& before, const Layers& after, const DocLayer& layer,
                                        const DocLayer& lock) {
    const Project &old = before.project(), &now = after.project();
    bool same = layer_matches(before, after, layer.id);
    if (same && layer_type(layer.kind) == LayerType::Text) same = has_same_fonts(old, now, layer);
    if (!same) return fail(edit_error::Locked{layer.id, lock.id});
    auto* media = std::get_if<layer_kind::Media>(&layer.kind);
    // Compares the media entries themselves: the layer may be unchanged while its media ID now
    // stands for something else.
    if (media && !is_same(find_doc_media(old.media, media->media), find_doc_media(now.media, media->media))) {
        return fail(edit_error::Locked{media->media, lock.id});
    }
    return {};
}

}  // namespace

Result<void, EditError> check_locked_layers(const Project& old_project, const Project& new_project) {
    const Layers before(old_project), after(new_project);
    // A lock whose layer is gone counts as violated for itself and for all its descendants. One
    // that is still there but was released protects nothing, so neither list mentions it.
    const auto lost = before.find_nearest([&](auto& layer) { return layer.locked && !after.find(layer.id); });
    const auto kept =
        before.find_nearest([&](auto& layer) { return layer.locked && is_locked(after, layer.id); });
    for (size_t i = 0; i < before.all().size(); ++i) {
        const DocLayer& layer = *before.all()[i].layer;
        if (lost[i]) return fail(edit_error::Locked{layer.id, lost[i]->id});
        if (kept[i]) TRY(check_protected(before, after, layer, *kept[i]));
    }
    // Catches what the old version can't show: a new layer, or one from elsewhere, that now sits
    // below a lock which both versions have.
    const auto above =
        after.find_nearest([&](auto& layer) { return layer.locked && is_locked(before, layer.id); });
    for (size_t i = 0; i < after.all().size(); ++i) {
        const DocLayer& layer = *after.all()[i].layer;
        if (above[i] && !layer_matches(before, after, layer.id)) {
            return fail(edit_error::Locked{layer.id, above[i]->id});
        }
    }
    return {};
}

}  // namespace stage
