// The rules that only texts know: ranges of characters, their keys and styles, the text box and the fonts.
#pragma once

#include "stage-doc/check/props.h"

namespace stage {

// The fixed value when it has that type, or nullptr.
template <class T>
const T* fixed_value(const PropMap& props, std::string_view name) {
    return std::get_if<T>(props.get(name));
}
// Whether the layer has a fixed value or a channel of that name.
inline bool has_prop(const DocLayer& layer, std::string_view name) {
    return layer.props.contains(name) || layer.channels.contains(name);
}

void check_char_channels(Issues& issues, const DocLayer& layer);
void check_text_styles(Issues& issues, std::span<const DocFont> fonts, const DocLayer& layer);
// Of text layers only.
void check_text_box(Issues& issues, const DocLayer& layer);
void check_layer_font(Issues& issues, std::span<const DocFont> fonts, const DocLayer& layer);

}  // namespace stage
