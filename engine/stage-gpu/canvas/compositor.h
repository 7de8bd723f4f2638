// Combines pictures, either in passes on the GPU or, if there is only a software driver, in loops on all
// cores. Both give the same texels.
#pragma once

#include "stage-gpu/picture.h"

namespace stage {

struct CanvasExecutor;  // canvas/executor.h

struct Compositor {
    StageGpu* gpu = nullptr;
    const CanvasExecutor* executor = nullptr;
    bool gamma = false;  // the working space uses sRGB-encoded values instead of linear light

    PixelRepresentation working() const {
        return gamma ? PixelRepresentation::SrgbPremul16F : PixelRepresentation::LinearPremul16F;
    }
};

Compositor create_compositor(StageGpu& gpu);
// For tests and measurements: lets the caller choose.
Compositor create_compositor(StageGpu& gpu, bool on_cpu);

}  // namespace stage
