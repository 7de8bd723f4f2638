// Neighbouring items as one list of drawings.
#pragma once

#include "design/preview/scene.h"

namespace app::preview {

// Their groups from `level` on are opened and closed in the list. `view`: to the list's pixels. What the list
// held is replaced: a list that is used again and again needs no new memory.
Drawn<void> build_vector_run(stage::DrawList& list, std::span<const CanvasItem* const> run, size_t level,
                             const Affine& view);

}  // namespace app::preview
