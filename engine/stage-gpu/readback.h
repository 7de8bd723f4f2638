// Pixels of textures back in memory.
#pragma once

#include <chrono>

#include "stage-core/pixels.h"
#include "stage-gpu/objects.h"

namespace stage {

// All pixels of an Rgba8Unorm or Rgba16Float texture, rows without padding. Blocks.
Result<std::vector<uint8_t>, GpuError> gpu_read_texture(StageGpu& gpu, const GpuTexture& texture);

// Memory that the GPU copies 8-bit pictures of one size into. It is kept from frame to frame.
struct PixelReadback {
    uint32_t width = 0, height = 0;
    uint64_t size = 0;
    GpuHandle<WGPUBuffer> buffer{};  // none while a read is under way, and after one that failed
    std::vector<uint8_t> bytes{};    // for its user
};
Result<PixelReadback, GpuResourceError> create_pixel_readback(StageGpu& gpu, uint32_t width, uint32_t height);

// Appends the rows of each region, in the texture's own order of channels. No region means the whole texture.
Result<void, GpuResourceError> read_texture_pixels(StageGpu& gpu, PixelReadback& target,
                                                   const GpuTexture& texture,
                                                   std::span<const PixelRect> regions,
                                                   std::vector<uint8_t>& out);

// The same in two steps, so that the next frame can be drawn while this one is copied.
struct PixelRead {
    std::vector<PixelRect> regions;
    GpuHandle<WGPUBuffer> buffer;
    WGPUFuture done, mapped;
    std::chrono::steady_clock::time_point deadline;
    std::shared_ptr<std::optional<std::string>> failure;  // of the mapping
    uint64_t bytes = 0;                                   // that finish_pixel_read writes
};
Result<PixelRead, GpuResourceError> start_pixel_read(StageGpu& gpu, PixelReadback& target,
                                                     const GpuTexture& texture,
                                                     std::span<const PixelRect> regions);
Result<void, GpuResourceError> finish_pixel_read(StageGpu& gpu, PixelReadback& target, PixelRead read,
                                                 uint8_t* out);

}  // namespace stage
