/*
 * Closes a command on a draft by comparing the project with draft.checked, the copy from the last
 * finished command. finish_command tidies the changed layers, updates a copy of the index, drops
 * dead marks and runs the checks. Only when all of that has passed does it retire IDs and store
 * the new index and baseline, so later steps rely on the earlier order. finish_property_command
 * looks at one layer or part and leaves index and baseline alone.
 */
#include "stage-doc/edit/draft.h"

#include "stage-doc/check/check.h"
#include "stage-doc/check/props.h"
#include "stage-doc/edit/recheck.h"
#include "stage-doc/records/normalize.h"

namespace stage {
namespace {

// Removes the marks of objects that are gone. Returns true if a marker was among them.
bool remove_dead_marks(Annotations& annotations, const DocIndex& index) {
    // Marks stay only on scenes, layers and media. An ID without an entry falls back to Marker and
    // so counts as dead, like one that now names an artboard or a part.
    auto is_dead = [&](const std::string& id) {
        const IdEntry* entry = index.ids.get(id);
        ObjectKind kind = entry ? entry->label.kind : ObjectKind::Marker;
        return kind != ObjectKind::Scene && kind != ObjectKind::Layer && kind != ObjectKind::Media;
    };
    auto is_lost = [&](const Marker& marker) { return marker.owner && is_dead(*marker.owner); };
    bool lost_markers = std::erase_if(annotations.markers, is_lost) > 0;
    std::erase_if(annotations.tags, [&](auto& tag) { return tag.target && is_dead(*tag.target); });
    auto& files = annotations.bins.files;
    // erase returns the entry after the removed one, so only kept entries need the step forward.
    for (auto at = files.begin(); at != files.end();) at = is_dead(at->first) ? files.erase(at) : at + 1;
    return lost_markers;
}

// Returns true if a layer had to be changed.
bool normalize_layers(Project& project, std::span<const PlacedLayer> layers) {
    std::vector<LayerReplacement> tidied;
    for (const PlacedLayer& placed : layers) {
        if (is_normal_layer(**placed.layer, true)) continue;
        // Layers are shared with draft.checked, so the tidying works on a copy.
        auto layer = std::make_shared<DocLayer>(**placed.layer);
        normalize_layer(*layer, true);
        // The artboard's index comes from its address, so placed.artboard must point into
        // project.artboards: the third one gives 2.
        tidied.push_back(
            {size_t(placed.artboard - project.artboards.data()), placed.position, std::move(layer)});
    }
    bool changed = !tidied.empty();
    replace_layers(project, std::move(tidied));
    return changed;
}

Result<void, EditError> refuse_errors(std::span<const Issue> issues) {
    Issues errors = collect_check_errors(issues);
    if (errors.empty()) return {};
    return fail(edit_error::Check{std::move(errors)});
}

}  // namespace

Result<void, EditError> finish_command(Draft& draft, bool sets_annotations) {
    const PartKindRegistry& registry = *draft.registry;
    LayerChanges changes = find_layer_changes(*draft.checked, draft.project);
    if (normalize_layers(draft.project, changes.after)) {
        // The first comparison describes the layers before they were tidied, so it is made again.
        changes = find_layer_changes(*draft.checked, draft.project);
    }
    // The index is passed by value: draft.index keeps the old state, which the checks and the
    // retiring below still need.
    IndexUpdate update = update_doc_index(draft.index, *draft.checked, draft.project, changes, registry);
    if (!sets_annotations && remove_dead_marks(draft.project.annotations, update.index)) {
        note_markers(update.index, draft.project);
    }

    const EditToCheck edit = {*draft.checked, draft.project, changes, draft.index, update.index, registry};
    // A clash is only a suspicion. The full check decides, and if it finds no errors the command
    // goes on.
    if (update.has_clash || !stays_without_errors(edit)) {
        TRY(refuse_errors(check_document(draft.project, registry)));
    }
    // Both calls compare the old index with the new one, so they must run before the move.
    TRY(note_retired_ids(draft.index, draft.retired, update.index));
    retire_ids(draft.retired, draft.index, update.index);
    draft.index = std::move(update.index);
    draft.checked = std::make_shared<Project>(draft.project);
    return {};
}

Result<void, EditError> finish_property_command(Draft& draft, std::string_view target) {
    Issues issues;
    if (auto place = find_layer_place(draft.project, draft.index, target)) {
        auto& layers = draft.project.artboards[place->artboard].layers;
        if (!is_normal_layer(*layers[place->layer], false)) {
            auto layer = std::make_shared<DocLayer>(*layers[place->layer]);
            normalize_layer(*layer, false);
            layers.set(place->layer, std::move(layer));
        }
        // Reads the list again, so a layer replaced just above is checked in its tidied form.
        check_layer_props(issues, draft.project.fonts, *layers[place->layer]);
    } else if (auto part = find_part_place(draft.project, draft.index, target)) {
        check_part_props(issues, *draft.registry, part_at(draft.project, *part));
    } else {
        return fail(edit_error::Invalid{std::string(target), "부품을 찾지 못했다"});
    }
    return refuse_errors(issues);
}

}  // namespace stage
