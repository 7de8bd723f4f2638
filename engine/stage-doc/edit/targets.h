// Finds the objects that a command refers to by ID, and checks whether they may be edited.
#pragma once

#include "stage-doc/edit/context.h"

namespace stage {

// The error for an ID that doesn't belong to an object of the `expected` kind, such as 레이어.
EditError missing_target(const CommandContext& context, std::string_view id, std::string_view expected);

Result<size_t, EditError> find_artboard_index(const CommandContext& context, std::string_view id);
Result<size_t, EditError> find_scene_index(const CommandContext& context, std::string_view id);
Result<size_t, EditError> find_media_index(const CommandContext& context, std::string_view id);
Result<LayerPlace, EditError> find_layer_target(const CommandContext& context, std::string_view id);

// The first locked layer, starting with the layer itself and going up through its parents.
std::optional<std::string> find_locking_ancestor(const Project& project, const DocIndex& index,
                                                 std::string_view layer);
// Fails with Locked if the layer is locked. `target` is what the command refers to: the layer or something in
// it.
EditResult check_unlocked(const CommandContext& context, std::string_view layer, std::string_view target);
// Finds a layer that a command wants to change.
Result<LayerPlace, EditError> find_editable_layer(const CommandContext& context, std::string_view id);

// Finds a part that a command wants to change.
Result<PartLocation, EditError> find_editable_part(const CommandContext& context, std::string_view id);
Result<const PartKindDef*, EditError> find_part_kind_def(const CommandContext& context,
                                                         std::string_view kind);

const DocLayer& layer_at(const Project& project, LayerPlace at);
// Calls `change` with a copy of a layer, which then replaces the layer.
template <class Change>
void change_layer(Project& project, LayerPlace at, Change&& change) {
    auto layer = std::make_shared<DocLayer>(layer_at(project, at));
    change(*layer);
    project.artboards[at.artboard].layers.set(at.layer, std::move(layer));
}
Part& part_in(DocLayer& layer, const PartLocation& at);

}  // namespace stage
