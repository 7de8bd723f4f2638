// What holds for a layer among the others, whichever operation gives it its place.
#pragma once

#include "stage-doc/edit/context.h"

namespace stage {

// `artboard` is that of the layer, which may still be new.
EditResult check_layer_parent(const CommandContext& context, const std::string& layer, size_t artboard,
                              const std::string& parent);
EditResult check_layer_mask(const CommandContext& context, const std::string& layer, size_t artboard,
                            const std::string& mask);
EditResult check_artboard_layer_target(const CommandContext& context, const std::string& layer,
                                       size_t artboard, const std::string& shown);
EditResult check_layer_meta_in_artboard(const CommandContext& context, const std::string& layer,
                                        size_t artboard, const LayerMeta& meta);

}  // namespace stage
