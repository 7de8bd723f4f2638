// Paints draw lists into textures.
#include "stage-paint/painter.h"
#include "stage-core/limits.h"

#include "stage-gpu/upload.h"

namespace stage {

namespace {

// Both sides must be from 1 to the smaller of the two limits, and must be exactly those of the
// texture, since the pixels are later written as a whole. The size is checked first, so a wrong
// size is reported even if the format is wrong too.
Result<void, PaintError> check_target(const StageGpu& gpu, const PaintTarget& target) {
    const GpuTexture& texture = *target.texture;
    const uint32_t largest = std::min(gpu.limits.maxTextureDimension2D, max_drawing_side);
    const auto is_side = [&](uint32_t side) { return side >= 1 && side <= largest; };
    if (!is_side(target.width) || !is_side(target.height) || texture.width != target.width ||
        texture.height != target.height)
        return fail(PaintError{PaintError::BadSize{target.width, target.height}});
    // The processor draws the pixels and copies them into the texture.
    constexpr WGPUFlags usage = WGPUTextureUsage_RenderAttachment | WGPUTextureUsage_CopyDst;
    if (texture.dimension != WGPUTextureDimension_2D || texture.layers != 1 || texture.samples != 1 ||
        texture.format != WGPUTextureFormat_RGBA8Unorm || (texture.usage & usage) != usage)
        return fail(PaintError{
            PaintError::BadInput{"대상은 Rgba8Unorm 2D 단일 표본, 단일 mip 렌더용 텍스처여야 한다"}});
    return {};
}

}  // namespace

Result<void, PaintError> paint_draw_list(VectorPainter& painter, StageGpu& gpu, const DrawList& list,
                                         const PaintTarget& target) {
    // The texture is only written once the list is painted, so a bad target or list leaves it as
    // it was.
    TRY(check_target(gpu, target));
    // Four bytes for each pixel without padding: a width of 20 gives rows of 80 bytes.
    const size_t row = size_t(target.width) * 4;
    std::shared_ptr<uint8_t> pixels = create_pixel_memory(gpu, row * target.height);
    // paint_pixels() draws over what is there, so the memory has to start out transparent.
    std::fill_n(pixels.get(), row * target.height, uint8_t(0));
    TRY(paint_pixels(painter, list, {pixels.get(), target.width, target.height, row},
                     gpu.limits.maxTextureDimension2D));

    GpuScope scope(gpu);
    write_texture(gpu, *target.texture, pixels.get());
    // The scope surrounds the write, so that its fault is returned as an error here.
    if (const auto fault = scope.close()) return fail(PaintError{PaintError::Backend{fault->text}});
    return {};
}

}  // namespace stage
