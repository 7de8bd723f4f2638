// Puts neighbouring items into one draw list.
#pragma once

#include "design/preview/scene.h"

namespace app::preview {

// Opens and closes the items' groups from `level` on. `view` maps the canvas to the pixels of the list. The
// list's old content is replaced, so reusing a list saves allocating memory.
Drawn<void> build_vector_run(stage::DrawList& list, std::span<const CanvasItem* const> run, size_t level,
                             const Affine& view);

}  // namespace app::preview
