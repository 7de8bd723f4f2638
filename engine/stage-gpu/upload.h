// Decoded pictures on their way to the compositor.
#pragma once

#include "stage-gpu/picture.h"

namespace stage {

// Writes the whole texture; rows have no padding. Errors go to the device's own handler.
void write_texture(StageGpu& gpu, const GpuTexture& texture, const uint8_t* pixels);

// A frame of a video or a still, `size` bytes of straight 8-bit sRGB. It is uploaded at once where a real GPU
// combines the pictures, and stays in memory where the processor does. The frames of a film take turns in the
// same textures.
Result<Picture, GpuResourceError> upload_video_frame(StageGpu& gpu, uint32_t width, uint32_t height,
                                                     PixelRepresentation representation, PixelBytes pixels,
                                                     size_t size);

}  // namespace stage
