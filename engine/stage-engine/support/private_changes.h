// Finds edits that nothing else in the document depends on.
#pragma once

#include <optional>

#include "stage-doc/edit/layer_changes.h"

namespace stage {

// The layers that differ, if they only differ in ways that don't affect anything else. Returns nothing if the
// support check of other layers, or the nesting of artboards, might have a different result.
std::optional<LayerChanges> find_private_changes(const Project& before, const Project& after);

}  // namespace stage
