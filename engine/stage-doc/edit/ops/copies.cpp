/*
 * Duplicates layers under new IDs and redirects what belongs to them. copy_layers clones the
 * layers and records old and new IDs in a map; parents, masks and clips are redirected only once
 * the map is complete, since a layer may refer to one that is copied after it. The same map then
 * tells copy_annotations which markers and tags to duplicate, or to divide at a split time. The
 * annotations go straight into the project, while the copied layers are only returned and not yet
 * placed on an artboard.
 */
#include "stage-doc/edit/ops/copies.h"

#include "stage-doc/edit/new_ids.h"

namespace stage {
namespace {

// For marks, times closer together than this are the same.
constexpr double mark_tolerance = 1e-7;

// Copies a marker for the copy of its owner. When the owner is split, the marker is divided too, or moves
// over as a whole; then there is nothing to copy.
std::optional<Marker> copy_marker(Marker& marker, const std::string& owner, std::optional<double> split) {
    // Taken before the original is shortened, because the copy's duration depends on it. A marker
    // at 2 lasting 4 and split at 3 becomes 2 to 3 for the original and 3 to 6 for the copy. Split
    // at 2 it moves over whole, and split at 6 it stays as it is.
    double end = marker.time + marker.duration;
    if (split && *split <= marker.time + mark_tolerance) {
        marker.owner = owner;
        return std::nullopt;
    }
    if (split && end <= *split + mark_tolerance) return std::nullopt;
    Marker copy = marker;
    copy.owner = owner;
    if (split) {
        marker.duration = *split - marker.time;
        copy.time = *split;
        copy.duration = end - *split;
    }
    return copy;
}

// Returns nullptr both for a missing reference and for an ID that wasn't copied. The pointer leads
// into the map, so it is good only as long as the map's entry.
const std::string* find_copy(const CopiedIds& ids, const std::optional<std::string>& original) {
    auto copy = original ? ids.find(*original) : ids.end();
    return copy == ids.end() ? nullptr : &copy->second;
}

// A reference to a layer outside the copied set is left alone, so the copy shares that layer with
// its original.
void follow_copy(std::string& reference, const CopiedIds& ids) {
    if (const std::string* copy = find_copy(ids, reference)) reference = *copy;
}

void follow_copies(DocLayer& layer, const CopiedIds& ids) {
    if (layer.parent) follow_copy(*layer.parent, ids);
    if (layer.mask) follow_copy(layer.mask->layer, ids);
    for (Clip& clip : layer.clips) follow_copy(clip.layer, ids);
}

}  // namespace

EditResult copy_annotations(CommandContext& context, const CopiedIds& ids, std::optional<double> split) {
    Annotations& annotations = context.project().annotations;
    // New markers are gathered apart, because appending to the list during the loop would
    // invalidate its iterators.
    std::vector<Marker> markers;
    for (Marker& marker : annotations.markers) {
        const std::string* owner = find_copy(ids, marker.owner);
        if (!owner) continue;
        std::optional<Marker> copy = copy_marker(marker, *owner, split);
        if (!copy) continue;
        copy->id = TRY(new_auto_id(context, "marker", "annotations"));
        markers.push_back(*std::move(copy));
    }
    std::ranges::move(markers, std::back_inserter(annotations.markers));

    std::vector<Tag> tags;
    for (const Tag& tag : annotations.tags) {
        if (const std::string* target = find_copy(ids, tag.target))
            tags.push_back({tag.kind, *target, tag.colors});
    }
    std::ranges::move(tags, std::back_inserter(annotations.tags));
    return {};
}

EditResult renumber_parts(CommandContext& context, std::vector<Part>& parts) {
    for (Part& part : parts) {
        part.id = TRY(new_auto_id(context, "part"));
        TRY(renumber_parts(context, part.children));
    }
    return {};
}

Result<std::vector<LayerCopy>, EditError> copy_layers(CommandContext& context,
                                                      std::span<const LayerPtr> layers,
                                                      const std::optional<std::string>& first_id,
                                                      std::optional<double> split) {
    std::vector<LayerCopy> copies;
    CopiedIds ids;
    for (const LayerPtr& layer : layers) {
        LayerCopy copy = std::make_shared<DocLayer>(*layer);
        copy->id = TRY(resolve_new_id(context, copies.empty() ? first_id : std::nullopt, "layer"));
        // The copy no longer counts as imported from there.
        copy->meta.origin.reset();
        ids.emplace(layer->id, copy->id);
        copies.push_back(std::move(copy));
    }
    for (LayerCopy& copy : copies) follow_copies(*copy, ids);
    TRY(copy_annotations(context, ids, split));
    for (LayerCopy& copy : copies) {
        // The clones still carry the part IDs of their originals, which would otherwise occur
        // twice in the project.
        for (auto& [list, parts] : copy->parts) TRY(renumber_parts(context, parts));
    }
    return copies;
}

}  // namespace stage
