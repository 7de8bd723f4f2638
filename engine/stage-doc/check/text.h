// Checks that only apply to texts: character ranges with their keys and styles, the text box and the fonts.
#pragma once

#include "stage-doc/check/props.h"

namespace stage {

// The fixed value if it has that type, otherwise nullptr.
template <class T>
const T* fixed_value(const PropMap& props, std::string_view name) {
    return std::get_if<T>(props.get(name));
}
// Whether the layer has a fixed value or a channel with that name.
inline bool has_prop(const DocLayer& layer, std::string_view name) {
    return layer.props.contains(name) || layer.channels.contains(name);
}

void check_char_channels(Issues& issues, const DocLayer& layer);
void check_text_styles(Issues& issues, std::span<const DocFont> fonts, const DocLayer& layer);
// Only for text layers.
void check_text_box(Issues& issues, const DocLayer& layer);
void check_layer_font(Issues& issues, std::span<const DocFont> fonts, const DocLayer& layer);

}  // namespace stage
