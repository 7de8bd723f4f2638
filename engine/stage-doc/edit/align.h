// Layers in line with each other.
#pragma once

#include "stage-doc/command/command.h"
#include "stage-doc/edit/index.h"

namespace stage {

// The commands that bring the anchor points of layers into line along an axis, or spread them evenly. Layers
// that are in their place get none. The error is the text to show.
Result<std::vector<command::SetProp>, std::string> align_layers(const Project& project, const DocIndex& index,
                                                                std::span<const std::string> layers,
                                                                Axis axis, Alignment mode);

}  // namespace stage
