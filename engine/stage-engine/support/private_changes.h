// Edits that nothing else in the document depends on.
#pragma once

#include <optional>

#include "stage-doc/edit/layer_changes.h"

namespace stage {

// The layers that differ, when they differ only in what each says of itself. None when the support check of
// other layers, or the nesting of artboards, could come out otherwise.
std::optional<LayerChanges> find_private_changes(const Project& before, const Project& after);

}  // namespace stage
