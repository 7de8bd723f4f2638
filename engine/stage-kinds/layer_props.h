// The properties of layers, and of the characters of a text.
#pragma once

#include "stage-core/names.h"
#include "stage-core/value/prop_def.h"

namespace stage {

const std::vector<PropDef>& layer_prop_defs(LayerType type);
// Returns nullptr if layers of that type have no such property.
const PropDef* find_layer_prop_def(LayerType type, std::string_view name);

// Properties that can be animated for a range of characters.
const std::vector<PropDef>& char_prop_defs();
// Properties that the style of a character range can set. They are copied from those of text layers.
const std::vector<PropDef>& text_style_prop_defs();

}  // namespace stage
