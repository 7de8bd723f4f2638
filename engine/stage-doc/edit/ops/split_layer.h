// Splits a layer into two that follow each other in time.
#pragma once

#include "stage-doc/edit/context.h"

namespace stage {

// Ends the layer at the split and lets its copy, which isn't on the artboard yet, continue from there.
EditResult split_layer(CommandContext& context, LayerPlace at, double split, DocLayer& copy);

}  // namespace stage
