// Resamples a picture on a different pixel grid.
#pragma once

#include "stage-gpu/fullscreen.h"

namespace stage {

struct GridPlacement {
    float axes[4] = {1, 0, 0, 1};  // source pixels per target pixel, to the right and down
    float offset[2] = {};          // where the grid's origin is in the source
    int32_t origin[2] = {};        // where the target is on the grid
    uint32_t taps[2] = {1, 1};     // samples per pixel; 0: copy texels, moved by `shift`
    int32_t shift[2] = {};
};
Result<StageTexture, GpuResourceError> place_on_grid(GpuCommands& commands, const StageTexture& source,
                                                     uint32_t width, uint32_t height,
                                                     const GridPlacement& placement);

}  // namespace stage
