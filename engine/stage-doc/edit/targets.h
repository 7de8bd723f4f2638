// What a command names by its ID, and whether it may be edited.
#pragma once

#include "stage-doc/edit/context.h"

namespace stage {

// Why nothing of the `expected` sort, like 레이어, has that ID.
EditError missing_target(const CommandContext& context, std::string_view id, std::string_view expected);

Result<size_t, EditError> find_artboard_index(const CommandContext& context, std::string_view id);
Result<size_t, EditError> find_scene_index(const CommandContext& context, std::string_view id);
Result<size_t, EditError> find_media_index(const CommandContext& context, std::string_view id);
Result<LayerPlace, EditError> find_layer_target(const CommandContext& context, std::string_view id);

// The first locked layer from the layer itself up its chain of parents.
std::optional<std::string> find_locking_ancestor(const Project& project, const DocIndex& index,
                                                 std::string_view layer);
// Fails with Locked when the layer is. The `target` is what the command names: the layer, or something of it.
EditResult check_unlocked(const CommandContext& context, std::string_view layer, std::string_view target);
// The layer that a command is to change.
Result<LayerPlace, EditError> find_editable_layer(const CommandContext& context, std::string_view id);

// The part that a command is to change.
Result<PartLocation, EditError> find_editable_part(const CommandContext& context, std::string_view id);
Result<const PartKindDef*, EditError> find_part_kind_def(const CommandContext& context,
                                                         std::string_view kind);

const DocLayer& layer_at(const Project& project, LayerPlace at);
// Lets `change` work on a copy of a layer and puts that in its place.
template <class Change>
void change_layer(Project& project, LayerPlace at, Change&& change) {
    auto layer = std::make_shared<DocLayer>(layer_at(project, at));
    change(*layer);
    project.artboards[at.artboard].layers.set(at.layer, std::move(layer));
}
Part& part_in(DocLayer& layer, const PartLocation& at);

}  // namespace stage
