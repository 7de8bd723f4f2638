// Styles of characters, while the text below them changes.
#pragma once

#include "stage-doc/records/records.h"

namespace stage {

// Lets the styles of a layer follow an edit of its fixed text: characters that stay keep their style, and new
// ones take that of what they replace or follow.
void remap_text_styles(DocLayer& layer, std::string_view old_text, std::string_view new_text);

}  // namespace stage
