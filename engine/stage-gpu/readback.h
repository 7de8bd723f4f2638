// Reads the pixels of textures back into memory.
#pragma once

#include <chrono>

#include "stage-core/pixels.h"
#include "stage-gpu/objects.h"

namespace stage {

// Returns all pixels of an Rgba8Unorm or Rgba16Float texture in rows without padding. Blocks.
Result<std::vector<uint8_t>, GpuError> gpu_read_texture(StageGpu& gpu, const GpuTexture& texture);

// Memory into which the GPU copies 8-bit pictures of one size. Kept from frame to frame.
struct PixelReadback {
    uint32_t width = 0, height = 0;
    uint64_t size = 0;
    GpuHandle<WGPUBuffer> buffer{};  // null during a read and after a failed one
    std::vector<uint8_t> bytes{};    // for the caller to use
};
Result<PixelReadback, GpuResourceError> create_pixel_readback(StageGpu& gpu, uint32_t width, uint32_t height);

// Appends the rows of each region, in the texture's own order of channels. Without regions, reads the whole
// texture.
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
    std::shared_ptr<std::optional<std::string>> failure;  // if mapping the buffer failed
    uint64_t bytes = 0;                                   // how many finish_pixel_read writes
};
Result<PixelRead, GpuResourceError> start_pixel_read(StageGpu& gpu, PixelReadback& target,
                                                     const GpuTexture& texture,
                                                     std::span<const PixelRect> regions);
Result<void, GpuResourceError> finish_pixel_read(StageGpu& gpu, PixelReadback& target, PixelRead read,
                                                 uint8_t* out);

}  // namespace stage
