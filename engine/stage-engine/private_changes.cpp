/*
 * Finds out whether an edit concerns nothing but the insides of single layers, and returns the
 * changed layers if so. Settings of the whole project and the order of the artboards are compared
 * first, then each changed layer with its earlier state. A single difference in what other layers
 * or the frame depend on gives no result.
 */
#include "stage-engine/private_changes.h"

#include <algorithm>

#include "stage-engine/canvas_work.h"
#include "stage-engine/checked.h"

namespace stage {
namespace {

// A disabled part hides its children too, so their pictures don't count. The order is kept, which
// makes swapped pictures a difference.
void collect_pictures(const std::vector<Part>& parts, std::vector<PropValue>& pictures) {
    for (const Part& part : parts) {
        if (!part.enabled) continue;
        if (const PropValue* image = part.props.get("image")) pictures.push_back(*image);
        collect_pictures(part.children, pictures);
    }
}
std::vector<PropValue> shown_pictures(const DocLayer& layer) {
    std::vector<PropValue> pictures;
    const auto shapes = layer.parts.find(PartList::Shapes);
    if (shapes != layer.parts.end()) collect_pictures(shapes->second, pictures);
    return pictures;
}

// Who refers to the layer, and how many layers a frame is made of, depends on this alone.
bool has_same_role(const DocLayer& a, const DocLayer& b) {
    return a.id == b.id && a.kind == b.kind && a.range == b.range && a.parent == b.parent &&
           a.mask == b.mask && a.clips == b.clips && a.visible == b.visible &&
           group_needs_surface(a) == group_needs_surface(b) && find_canvas_work(a) == find_canvas_work(b) &&
           shown_pictures(a) == shown_pictures(b);
}

bool has_same_frame(const Project& a, const Project& b) {
    return a.width == b.width && a.height == b.height && a.working_space == b.working_space &&
           a.overlay == b.overlay && a.media == b.media && a.scenes == b.scenes &&
           std::ranges::equal(a.artboards, b.artboards, {}, &DocArtboard::id, &DocArtboard::id);
}

}  // namespace

std::optional<LayerChanges> find_private_changes(const Project& before, const Project& after) {
    if (!has_same_frame(before, after)) return std::nullopt;
    LayerChanges changes = find_layer_changes(before, after);
    // Layers are compared in pairs by position. Lists of different lengths are never equal, so an
    // added or deleted layer isn't private.
    const bool all_private =
        std::ranges::equal(changes.before, changes.after, [](const PlacedLayer& a, const PlacedLayer& b) {
            return a.artboard->id == b.artboard->id && has_same_role(**a.layer, **b.layer);
        });
    if (!all_private) return std::nullopt;
    return changes;
}

}  // namespace stage
