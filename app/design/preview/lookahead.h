// Draws a tile beyond the edge that a pan is moving to, in the time between two frames.
#pragma once

#include "design/preview/renderer.h"

namespace app::preview {

using PanDirection = std::array<int8_t, 2>;

// False when there was no time, no room or nothing to draw. `token`: the frame that the page shows.
bool run_lookahead(DesignRenderer& renderer, const std::string& session, uint64_t token,
                   PanDirection direction);

}  // namespace app::preview
