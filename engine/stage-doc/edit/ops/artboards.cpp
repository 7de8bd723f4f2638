// Operations on artboards.
#include <algorithm>

#include "stage-doc/edit/limits.h"
#include "stage-doc/edit/new_ids.h"
#include "stage-doc/edit/ops/ops.h"
#include "stage-doc/edit/ops/users.h"
#include "stage-doc/edit/targets.h"

namespace stage {

// Adds an artboard with no layers at the end of the project's list. Both sizes and the ID are
// settled before the push, so a refused command adds nothing.
template <>
EditResult run_command(CommandContext& context, const command::AddArtboard& command) {
    TRY(check_size("artboard", "width", command.width));
    TRY(check_size("artboard", "height", command.height));
    std::string id = TRY(resolve_new_id(context, command.id, "board"));
    context.project().artboards.push_back({std::move(id), command.name, command.width, command.height, {}});
    return {};
}

template <>
EditResult run_command(CommandContext& context, const command::SetArtboard& command) {
    // This refers to the stored artboard, not a copy, so the assignments below change the project
    // directly.
    DocArtboard& artboard = context.project().artboards[TRY(find_artboard_index(context, command.artboard))];
    // A command that sets none of the three fields is refused, so that it doesn't pass as an edit
    // without effect.
    if (!command.name && !command.width && !command.height) {
        return fail(edit_error::Invalid{command.artboard, "바꿀 칸이 하나도 없다"});
    }
    if (command.width) artboard.width = TRY(check_size(command.artboard, "width", *command.width));
    if (command.height) artboard.height = TRY(check_size(command.artboard, "height", *command.height));
    if (command.name) artboard.name = *command.name;
    return {};
}

template <>
EditResult run_command(CommandContext& context, const command::RemoveArtboard& command) {
    Project& project = context.project();
    auto artboard =
        project.artboards.begin() + ptrdiff_t(TRY(find_artboard_index(context, command.artboard)));

    // Collects the IDs of everything that would be left pointing at a missing artboard: scenes
    // that play it, and layers that show it or are filled with it.
    std::vector<std::string> users;
    for (const DocScene& scene : project.scenes) {
        if (scene.artboard == command.artboard) users.push_back(scene.id);
    }
    std::ranges::copy(layers_where(project,
                                   [&](const DocLayer& layer) {
                                       auto* shown = std::get_if<layer_kind::Artboard>(&layer.kind);
                                       return (shown && shown->artboard == command.artboard) ||
                                              is_filled_with(layer, command.artboard);
                                   }),
                      std::back_inserter(users));
    TRY(check_unused(command.artboard, users));

    // The layers go away with their artboard, so a single locked one is enough to refuse the
    // removal.
    for (const LayerPtr& layer : artboard->layers) {
        if (layer->locked) return fail(edit_error::Locked{layer->id, layer->id});
    }
    // The iterator from the top is still valid, because nothing in between adds or removes
    // artboards.
    project.artboards.erase(artboard);
    return {};
}

}  // namespace stage
