// Who combines pictures: passes on the GPU or, where the only GPU is a software driver, loops on all cores.
// Both give the same texels.
#pragma once

#include "stage-gpu/picture.h"

namespace stage {

struct CanvasExecutor;  // canvas/executor.h

struct Compositor {
    StageGpu* gpu = nullptr;
    const CanvasExecutor* executor = nullptr;
    bool gamma = false;  // the working space holds sRGB-encoded values instead of linear light

    PixelRepresentation working() const {
        return gamma ? PixelRepresentation::SrgbPremul16F : PixelRepresentation::LinearPremul16F;
    }
};

Compositor create_compositor(StageGpu& gpu);
// For tests and measurements: with the executor of choice.
Compositor create_compositor(StageGpu& gpu, bool on_cpu);

}  // namespace stage
