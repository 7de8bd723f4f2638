// The properties of layers, and of the characters of a text.
#pragma once

#include "stage-core/names.h"
#include "stage-core/value/prop_def.h"

namespace stage {

const std::vector<PropDef>& layer_prop_defs(LayerType type);
// nullptr when layers of that type have no such property.
const PropDef* find_layer_prop_def(LayerType type, std::string_view name);

// What can be animated on a range of characters.
const std::vector<PropDef>& char_prop_defs();
// What the style of a range of characters can set: copies of properties of text layers.
const std::vector<PropDef>& text_style_prop_defs();

}  // namespace stage
