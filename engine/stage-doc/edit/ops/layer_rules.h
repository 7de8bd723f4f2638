// Rules for a layer's place among others, which apply to all operations.
#pragma once

#include "stage-doc/edit/context.h"

namespace stage {

// `artboard` is the layer's artboard; the layer itself may not be on it yet.
EditResult check_layer_parent(const CommandContext& context, const std::string& layer, size_t artboard,
                              const std::string& parent);
EditResult check_layer_mask(const CommandContext& context, const std::string& layer, size_t artboard,
                            const std::string& mask);
EditResult check_artboard_layer_target(const CommandContext& context, const std::string& layer,
                                       size_t artboard, const std::string& shown);
EditResult check_layer_meta_in_artboard(const CommandContext& context, const std::string& layer,
                                        size_t artboard, const LayerMeta& meta);

}  // namespace stage
