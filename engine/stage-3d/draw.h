// The two ways to draw a list of instances.
#pragma once

#include "stage-3d/instances.h"
#include "stage-gpu/fullscreen.h"

namespace stage {

struct CloudRenderer {
    SharedGpu gpu;
    bool on_cpu = false;

    // Of the GPU alone.
    GpuPipeline add, resolve, normal;
    StageTexture empty_atlas;
    GpuBuffer sums;       // of colours that add up: four numbers a pixel, all 0 between two pictures
    GpuBuffer instances;  // grows with the largest list
};

struct CloudPicture {
    uint32_t width = 0, height = 0;
    const CloudDrawList& list;
    bool normal = false;  // near over far; else colours add up
    Picture atlas{};      // that sprites are cut from
};

Result<void, ThreeDError> create_cloud_pipelines(CloudRenderer& renderer);
Result<Picture, ThreeDError> draw_cloud_on_gpu(CloudRenderer& renderer, const CloudPicture& picture);
Result<Picture, ThreeDError> draw_cloud_on_cpu(CloudRenderer& renderer, const CloudPicture& picture);

// The one that the renderer was made for.
Result<Picture, ThreeDError> draw_cloud_instances(CloudRenderer& renderer, const CloudPicture& picture);

}  // namespace stage
