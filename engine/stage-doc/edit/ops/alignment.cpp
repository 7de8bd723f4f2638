// Operations that align and distribute layers.
#include "stage-doc/edit/align.h"
#include "stage-doc/edit/ops/ops.h"
#include "stage-doc/edit/targets.h"

namespace stage {

template <>
EditResult run_command(CommandContext& context, const command::AlignLayers& command) {
    // Looks up every layer first, so an unsuitable ID is refused before anything moves.
    for (const std::string& id : command.layers) TRY(find_editable_layer(context, id));
    auto moves = align_layers(context.project(), context.index(), command.layers, command.axis, command.mode);
    if (!moves) return fail(edit_error::Invalid{"layers", std::move(moves).error()});
    // All moves were computed from the same state of the project. Each then runs as an ordinary
    // property command, with that command's own checks.
    for (const command::SetProp& move : *moves) TRY(run_command(context, move));
    return {};
}

}  // namespace stage
