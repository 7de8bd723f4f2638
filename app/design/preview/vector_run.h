// Neighbouring items as one list of drawings.
#pragma once

#include "design/preview/scene.h"

namespace app::preview {

// Their groups from `level` on are opened and closed in the list. `view`: to the list's pixels.
Drawn<stage::DrawList> build_vector_run(const CanvasItems& items, std::span<const uint32_t> run, size_t level,
                                        const Affine& view);

}  // namespace app::preview
