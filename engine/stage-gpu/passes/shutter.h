// Motion blur: averages pictures of a frame at several times.
#pragma once

#include "stage-gpu/canvas/compositor.h"
#include "stage-gpu/fullscreen.h"

namespace stage {

// Averages up to 16 pictures, on the GPU or on the processor.
Result<Picture, GpuResourceError> average_pictures(const Compositor& compositor,
                                                   std::span<const Picture> samples);

// ---- On the GPU

// Averages exactly four in a single pass.
Result<Picture, GpuResourceError> run_temporal_average(StageGpu& gpu, std::span<const Picture, 4> samples);

// Adds up any other number in 32-bit floats. Kept between frames of the same size.
struct ShutterAccumulator {
    uint32_t width = 0, height = 0;
    uint32_t count = 0;  // pictures since the last average
    PixelRepresentation representation{};
    GpuBuffer sum{};
    GpuHandle<WGPUComputePipeline> add{};
};
Result<ShutterAccumulator, GpuResourceError> create_shutter_accumulator(StageGpu& gpu, uint32_t width,
                                                                        uint32_t height);
Result<void, GpuResourceError> add_shutter_sample(StageGpu& gpu, ShutterAccumulator& accumulator,
                                                  const Picture& sample);
Result<Picture, GpuResourceError> average_shutter_samples(StageGpu& gpu, ShutterAccumulator& accumulator);

}  // namespace stage
