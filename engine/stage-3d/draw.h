// The two ways to draw a list of instances: on the GPU or on the processor.
#pragma once

#include "stage-3d/instances.h"
#include "stage-gpu/fullscreen.h"

namespace stage {

struct CloudRenderer {
    SharedGpu gpu;
    bool on_cpu = false;

    // Only used on the GPU.
    GpuPipeline add, resolve, normal;
    StageTexture empty_atlas;
    GpuBuffer sums;       // adds up colours, with four numbers per pixel; all 0 between pictures
    GpuBuffer instances;  // grows with the largest list
};

struct CloudPicture {
    uint32_t width = 0, height = 0;
    const CloudDrawList& list;
    bool normal = false;  // near covers far; otherwise colours are added up
    Picture atlas{};      // the source of sprites
};

Result<void, ThreeDError> create_cloud_pipelines(CloudRenderer& renderer);
Result<Picture, ThreeDError> draw_cloud_on_gpu(CloudRenderer& renderer, const CloudPicture& picture);
Result<Picture, ThreeDError> draw_cloud_on_cpu(CloudRenderer& renderer, const CloudPicture& picture);

// Draws on whichever the renderer was made for.
Result<Picture, ThreeDError> draw_cloud_instances(CloudRenderer& renderer, const CloudPicture& picture);

}  // namespace stage
