// Copies of layers and parts, which need new IDs, and what goes with them.
#pragma once

#include <unordered_map>

#include "stage-doc/edit/context.h"

namespace stage {

// From the ID of what was copied to that of its copy.
using CopiedIds = std::unordered_map<std::string, std::string>;

// Gives each copy the marks of its original. At a split, a time of the original, marks before it stay with
// the original, marks behind it go over to the copy, and markers across it are divided.
EditResult copy_annotations(CommandContext& context, const CopiedIds& ids, std::optional<double> split);

using LayerCopy = std::shared_ptr<DocLayer>;

// The copies refer to each other where their originals do. The first gets the given ID, if any.
Result<std::vector<LayerCopy>, EditError> copy_layers(CommandContext& context,
                                                      std::span<const LayerPtr> layers,
                                                      const std::optional<std::string>& first_id,
                                                      std::optional<double> split);

// New IDs for all of them, each before its children.
EditResult renumber_parts(CommandContext& context, std::vector<Part>& parts);

}  // namespace stage
