/*
 * Compares two projects and returns the changed layers only if no change reaches beyond its own
 * layer. The data of the whole project must match first. Then each changed layer is compared with
 * its earlier state, and a single mismatch makes the result empty.
 */
#include "stage-engine/support/private_changes.h"

#include <algorithm>

#include "stage-engine/document/checked.h"
#include "stage-engine/support/part_references.h"

namespace stage {
namespace {

// Leaves out the part pointers, which lead into two different layers. Order and repetition count.
bool same_references(const std::vector<PartReference>& a, const std::vector<PartReference>& b) {
    return std::ranges::equal(a, b, {}, &PartReference::id, &PartReference::id);
}

// Only these members affect which layers refer to this one, and how many layers a frame has.
bool has_same_role(const DocLayer& a, const DocLayer& b) {
    return a.id == b.id && a.kind == b.kind && a.range == b.range && a.parent == b.parent &&
           a.mask == b.mask && a.clips == b.clips && a.visible == b.visible &&
           group_needs_surface(a) == group_needs_surface(b) &&
           same_references(find_shown_pictures(a), find_shown_pictures(b)) &&
           same_references(find_texture_layers(a), find_texture_layers(b));
}

// Artboards are compared by ID and order only, since their layers are compared afterwards.
bool has_same_frame(const Project& a, const Project& b) {
    return a.width == b.width && a.height == b.height && a.working_space == b.working_space &&
           a.overlay == b.overlay && a.media == b.media && a.scenes == b.scenes &&
           std::ranges::equal(a.artboards, b.artboards, {}, &DocArtboard::id, &DocArtboard::id);
}

}  // namespace

std::optional<LayerChanges> find_private_changes(const Project& before, const Project& after) {
    if (!has_same_frame(before, after)) return std::nullopt;
    LayerChanges changes = find_layer_changes(before, after);
    // Lists of different lengths are never equal, and a layer replaced by one with another ID
    // fails in has_same_role().
    const bool all_private =
        std::ranges::equal(changes.before, changes.after, [](const PlacedLayer& a, const PlacedLayer& b) {
            return a.artboard->id == b.artboard->id && has_same_role(**a.layer, **b.layer);
        });
    if (!all_private) return std::nullopt;
    return changes;
}

}  // namespace stage
