// Copies layers and parts with new IDs, along with everything that belongs to them.
#pragma once

#include <unordered_map>

#include "stage-doc/edit/context.h"

namespace stage {

// Maps the ID of each original to that of its copy.
using CopiedIds = std::unordered_map<std::string, std::string>;

// Gives each copy the marks of its original. If the original is split at a time, marks before it stay, marks
// after it move to the copy, and marks across it are divided.
EditResult copy_annotations(CommandContext& context, const CopiedIds& ids, std::optional<double> split);

using LayerCopy = std::shared_ptr<DocLayer>;

// Copies refer to each other in the same way as their originals. The first copy gets the given ID, if any.
Result<std::vector<LayerCopy>, EditError> copy_layers(CommandContext& context,
                                                      std::span<const LayerPtr> layers,
                                                      const std::optional<std::string>& first_id,
                                                      std::optional<double> split);

// Assigns new IDs to all parts, each before its children.
EditResult renumber_parts(CommandContext& context, std::vector<Part>& parts);

}  // namespace stage
