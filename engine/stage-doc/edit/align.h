// Aligns and distributes layers.
#pragma once

#include "stage-doc/command/command.h"
#include "stage-doc/edit/index.h"

namespace stage {

// Returns the commands that align the anchor points of layers along an axis, or space them evenly. Layers
// that are already in place get none. The error is the text to show.
Result<std::vector<command::SetProp>, std::string> align_layers(const Project& project, const DocIndex& index,
                                                                std::span<const std::string> layers,
                                                                Axis axis, Alignment mode);

}  // namespace stage
