#include "stage-gpu/picture.h"

#include "stage-gpu/pool.h"
#include "stage-gpu/readback.h"
#include "stage-gpu/upload.h"

namespace stage {

struct Picture::Places {
    PixelBytes pixels;
    StageTexture texture;
};

Picture::Picture(PixelBytes pixels, uint32_t width, uint32_t height, PixelRepresentation representation)
    : places_(std::make_shared<Places>(std::move(pixels))),
      width_(width),
      height_(height),
      representation_(representation) {}

Picture::Picture(StageTexture texture, PixelRepresentation representation)
    : places_(std::make_shared<Places>(nullptr, texture)),
      width_(texture->width),
      height_(texture->height),
      representation_(representation) {}

StageTexture Picture::texture_here() const {
    return places_ ? places_->texture : nullptr;
}

PixelBytes Picture::pixels_here() const {
    return places_ ? places_->pixels : nullptr;
}

Result<StageTexture, GpuResourceError> Picture::texture(StageGpu& gpu) const {
    if (!places_->texture) {
        auto texture = TRY(
            create_stage_texture(gpu, "stage picture", width_, height_, texture_format_of(representation_)));
        write_texture(gpu, *texture, places_->pixels.get());
        places_->texture = std::move(texture);
    }
    return places_->texture;
}

Result<PixelBytes, GpuResourceError> Picture::pixels(StageGpu& gpu) const {
    if (!places_->pixels) {
        auto read = std::make_shared<std::vector<uint8_t>>(TRY(gpu_read_texture(gpu, *places_->texture)));
        places_->pixels = PixelBytes(read, read->data());
    }
    return places_->pixels;
}

std::shared_ptr<uint8_t> create_pixel_memory(StageGpu& gpu, size_t bytes) {
    auto memory = gpu.pool->pixels.take([&](const PixelMemory& m) { return m.size == bytes; });
    if (!memory) {
        memory = std::make_unique<PixelMemory>();
        // Vectors of any instruction set may start at the first pixel.
        memory->data.reset(static_cast<uint8_t*>(std::aligned_alloc(64, (bytes + 63) / 64 * 64)));
        memory->size = bytes;
    }
    memory->used = gpu.pool->frame;
    uint8_t* data = memory->data.get();
    std::shared_ptr<PixelMemory> owner(memory.release(), [pool = std::weak_ptr(gpu.pool)](PixelMemory* m) {
        std::unique_ptr<PixelMemory> back(m);
        if (auto to = pool.lock()) to->pixels.put(std::move(back), back->used);
    });
    return {owner, data};
}

Result<void, GpuResourceError> check_picture(const Picture& picture, WGPUTextureFormat format) {
    if (StageTexture texture = picture.texture_here()) return check_texture_format_usage(*texture, format);
    GpuTexture wanted{.width = picture.width(), .height = picture.height()};
    wanted.format = texture_format_of(picture.representation());
    wanted.usage = stage_texture_usage;
    return check_texture_format_usage(wanted, format);
}

WGPUTextureFormat texture_format_of(PixelRepresentation representation) {
    return bytes_per_pixel(representation) == 4 ? WGPUTextureFormat_RGBA8Unorm : WGPUTextureFormat_RGBA16Float;
}

}  // namespace stage
