/*
 * Turns IDs from commands into positions in the project, or into errors that say why an ID can't
 * be used. A failed lookup goes through missing_target, which consults the index to tell an
 * unknown ID from one of the wrong kind. Layers and parts that a command wants to change must also
 * pass a lock check, which climbs from the layer through its parents. The positions hold only
 * until the lists they refer to change.
 */
#include "stage-doc/edit/targets.h"

#include <algorithm>

namespace stage {
namespace {

// Searches the list itself and needs the index only to explain a failure.
template <class Record>
Result<size_t, EditError> find_index(const CommandContext& context, const std::vector<Record>& list,
                                     std::string_view id, std::string_view expected) {
    auto found = std::ranges::find(list, id, &Record::id);
    if (found != list.end()) return size_t(found - list.begin());
    return fail(missing_target(context, id, expected));
}

}  // namespace

// The ID of an artboard given where a scene is expected results in WrongTarget with "장면". An ID
// that the index doesn't know results in NotFound.
EditError missing_target(const CommandContext& context, std::string_view id, std::string_view expected) {
    std::optional<IdLabel> label = id_label(context.index(), id);
    // Commands can't target markers.
    if (!label || label->kind == ObjectKind::Marker) return edit_error::NotFound{std::string(id)};
    return edit_error::WrongTarget{std::string(id), std::string(expected)};
}

Result<size_t, EditError> find_artboard_index(const CommandContext& context, std::string_view id) {
    return find_index(context, context.project().artboards, id, "그림판");
}
Result<size_t, EditError> find_scene_index(const CommandContext& context, std::string_view id) {
    return find_index(context, context.project().scenes, id, "장면");
}
Result<size_t, EditError> find_media_index(const CommandContext& context, std::string_view id) {
    return find_index(context, context.project().media, id, "미디어");
}

Result<LayerPlace, EditError> find_layer_target(const CommandContext& context, std::string_view id) {
    if (auto place = find_layer_place(context.project(), context.index(), id)) return *place;
    return fail(missing_target(context, id, "레이어"));
}

const DocLayer& layer_at(const Project& project, LayerPlace at) {
    return *project.artboards[at.artboard].layers[at.layer];
}

// The path ends with the part's position among its siblings, so it must not be empty. The
// reference points into `layer` and is valid only while that list of siblings stays as it is.
Part& part_in(DocLayer& layer, const PartLocation& at) {
    return part_siblings(layer, at)[at.path.back()];
}

std::optional<std::string> find_locking_ancestor(const Project& project, const DocIndex& index,
                                                 std::string_view layer) {
    std::optional<LayerPlace> at = find_layer_place(project, index, layer);
    // An unknown layer counts as not locked, so callers have to make sure first that it exists.
    if (!at) return std::nullopt;
    // The limit only matters in faulty documents, where a chain may never end.
    for (size_t steps = project.artboards[at->artboard].layers.size(); steps > 0; --steps) {
        const DocLayer& link = layer_at(project, *at);
        if (link.locked) return link.id;
        if (!link.parent) return std::nullopt;
        auto parent = find_layer_place(project, index, *link.parent);
        // Parents count only within the same artboard. This also keeps the step limit right, as a
        // chain without repeats can't be longer than the artboard's list of layers.
        if (!parent || parent->artboard != at->artboard) return std::nullopt;
        at = parent;
    }
    return std::nullopt;
}

// The error names both the target and the layer that holds the lock, which may be a distant
// parent.
EditResult check_unlocked(const CommandContext& context, std::string_view layer, std::string_view target) {
    auto locked_by = find_locking_ancestor(context.project(), context.index(), layer);
    if (!locked_by) return {};
    return fail(edit_error::Locked{std::string(target), *std::move(locked_by)});
}

Result<LayerPlace, EditError> find_editable_layer(const CommandContext& context, std::string_view id) {
    LayerPlace at = TRY(find_layer_target(context, id));
    // Comes after the lookup because the lock check would let an unknown ID pass.
    TRY(check_unlocked(context, id, id));
    return at;
}

Result<PartLocation, EditError> find_editable_part(const CommandContext& context, std::string_view id) {
    auto at = find_part_place(context.project(), context.index(), id);
    if (!at) return fail(missing_target(context, id, "부품"));
    // The lock is looked up on the layer that contains the part, while the error names the part
    // itself.
    TRY(check_unlocked(context, layer_at(context.project(), {at->artboard, at->layer}).id, id));
    return *std::move(at);
}

Result<const PartKindDef*, EditError> find_part_kind_def(const CommandContext& context,
                                                         std::string_view kind) {
    if (const PartKindDef* def = find_part_kind(*context.draft.registry, kind)) return def;
    return fail(edit_error::UnknownKind{std::string(kind)});
}

}  // namespace stage
