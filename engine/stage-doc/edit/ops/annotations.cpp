// Operations on the editor's marks. The document check decides whether they are valid.
#include <algorithm>

#include "base/match.h"
#include "stage-doc/edit/ops/ops.h"

namespace stage {
namespace {

EditResult set_marker(CommandContext& context, const Marker& marker) {
    std::vector<Marker>& markers = context.project().annotations.markers;
    auto known = std::ranges::find(markers, marker.id, &Marker::id);
    // A known marker is replaced in place and keeps its position. It must skip the check below,
    // which could find the marker's own ID in use.
    if (known != markers.end()) {
        *known = marker;
        return {};
    }
    // Otherwise the marker would share the ID of another object, and removing one would retire both.
    if (is_id_used(context.index(), marker.id)) return fail(edit_error::IdTaken{marker.id});
    markers.push_back(marker);
    return {};
}

EditResult remove_marker(Annotations& annotations, std::string_view id) {
    auto marker = std::ranges::find(annotations.markers, id, &Marker::id);
    // Removing a marker that isn't there is an error, whereas removing a missing tag succeeds
    // without effect.
    if (marker == annotations.markers.end()) {
        return fail(edit_error::Invalid{"annotations", "삭제할 마커가 없습니다"});
    }
    annotations.markers.erase(marker);
    return {};
}

// A tag without colours removes the old one.
EditResult set_tag(Annotations& annotations, const Tag& tag) {
    // Kind and target together identify a tag. Erasing before adding leaves at most one for each
    // pair, and a changed tag moves to the end of the list.
    std::erase_if(annotations.tags,
                  [&](const Tag& known) { return known.kind == tag.kind && known.target == tag.target; });
    if (!tag.colors.empty()) annotations.tags.push_back(tag);
    return {};
}

}  // namespace

template <>
EditResult run_command(CommandContext& context, const command::Annotate& command) {
    Annotations& annotations = context.project().annotations;
    // The type of the change selects the handler. Only a marker needs the whole context, for the
    // index of used IDs. Bins are replaced as a whole, not merged with the old ones.
    return match(
        command.change, [&](const Marker& marker) { return set_marker(context, marker); },
        [&](const annotation_change::Remove& remove) { return remove_marker(annotations, remove.marker); },
        [&](const Tag& tag) { return set_tag(annotations, tag); },
        [&](const annotation_change::Ripple& ripple) {
            annotations.ripple = ripple.on;
            // An empty EditResult means success; naming the type gives this handler the same
            // return type as those that can fail.
            return EditResult();
        },
        [&](const Bins& bins) {
            annotations.bins = bins;
            return EditResult();
        },
        [&](const annotation_change::Migrated& migrated) {
            annotations.migrated = migrated.on;
            return EditResult();
        });
}

}  // namespace stage
