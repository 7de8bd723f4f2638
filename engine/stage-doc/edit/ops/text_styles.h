// Keeps the styles of characters in place while the text changes.
#pragma once

#include "stage-doc/records/records.h"

namespace stage {

// Adapts the styles of a layer to an edit of its fixed text. Unchanged characters keep their style, and new
// ones take the style of those that they replace or follow.
void remap_text_styles(DocLayer& layer, std::string_view old_text, std::string_view new_text);

}  // namespace stage
