// Between two frames of a pan, draws a tile that will soon come into view.
#pragma once

#include "design/preview/renderer.h"

namespace app::preview {

using PanDirection = std::array<int8_t, 2>;

// Returns false if there was no time, no room or nothing to draw. `token` is the frame that the page shows.
bool run_lookahead(DesignRenderer& renderer, const std::string& session, uint64_t token,
                   PanDirection direction);

}  // namespace app::preview
