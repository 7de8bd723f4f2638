/*
 * Checks the format and size of a decoded frame, wraps its bytes in a Picture and asks for the
 * texture at once unless the device is a software one, and separately copies tightly packed pixels
 * into an existing texture through the queue.
 */
#include "stage-gpu/upload.h"

#include "base/message.h"

namespace stage {

void write_texture(StageGpu& gpu, const GpuTexture& texture, const uint8_t* pixels) {
    const uint32_t row = texture.width * texel_bytes(texture.format);
    WGPUTexelTexture to{.texture = texture.texture};
    WGPUTexelLayout layout{0, row, texture.height};
    WGPUExtent size{texture.width, texture.height};
    wgpuQueueWriteTexture(gpu.queue, &to, pixels, size_t(row) * texture.height, &layout, &size);
}

Result<Picture, GpuResourceError> upload_video_frame(StageGpu& gpu, uint32_t width, uint32_t height,
                                                     PixelRepresentation representation, PixelBytes pixels,
                                                     size_t size) {
    using Invalid = GpuResourceError::Invalid;
    if (representation != PixelRepresentation::SrgbStraight8)
        return fail(Invalid{fill("영상 픽셀 표현 {}", pixel_representation_name(representation))});
    if (width == 0 || height == 0)
        return fail(Invalid{fill("프레임 크기 {}", debug_frame_size({width, height}))});
    const uint32_t limit = gpu.limits.maxTextureDimension2D;
    // Widening to size_t comes first, so the product is not cut to 32 bits. A 1920×1080 frame must
    // have exactly 8294400 bytes.
    if (std::max(width, height) > limit || size != size_t(width) * height * 4)
        return fail(Invalid{fill("텍스처 크기 {}×{}, {}바이트", width, height, size)});
    Picture picture(std::move(pixels), width, height, representation);
    if (!gpu.software) TRY(picture.texture(gpu));
    return picture;
}

}  // namespace stage
