// Passes decoded pictures to the compositor.
#pragma once

#include "stage-gpu/picture.h"

namespace stage {

// Writes the whole texture. Rows must have no padding. Errors go to the device's own handler.
void write_texture(StageGpu& gpu, const GpuTexture& texture, const uint8_t* pixels);

// Takes a still or a frame of a video: `size` bytes of straight 8-bit sRGB. Uploads it immediately if a real
// GPU combines the pictures, or keeps it in memory if the processor does. The frames of a film reuse the same
// textures.
Result<Picture, GpuResourceError> upload_video_frame(StageGpu& gpu, uint32_t width, uint32_t height,
                                                     PixelRepresentation representation, PixelBytes pixels,
                                                     size_t size);

}  // namespace stage
