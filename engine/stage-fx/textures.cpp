// Working textures, which are kept from frame to frame.
#include <algorithm>

#include "base/message.h"
#include "stage-fx/runtime.h"

namespace stage {
namespace {

// Limits only the textures that nobody uses. At 8 bytes for each texel, one of 1920×1080 takes
// about 16.6 million bytes, so 16 of them fit.
constexpr size_t max_idle_bytes = 256 << 20;

size_t bytes_of_texture(const StageTexture& texture) {
    return size_t(texture->width) * texture->height * 8;
}

// Nobody but the list holds it.
bool is_idle(const StageTexture& texture) {
    return texture.use_count() == 1;
}

// Relies on the order of the list: `acquire_effect_texture` moves what it hands out to the end, so
// the front holds what was unused longest. Textures in use are skipped and don't count.
void drop_oldest_idle(std::vector<StageTexture>& textures) {
    size_t idle = 0;
    for (const StageTexture& texture : textures)
        if (is_idle(texture)) idle += bytes_of_texture(texture);
    std::erase_if(textures, [&](const StageTexture& texture) {
        if (idle <= max_idle_bytes || !is_idle(texture)) return false;
        idle -= bytes_of_texture(texture);
        return true;
    });
}

}  // namespace

Result<StageTexture, EffectError> acquire_effect_texture(EffectRuntime& runtime, uint32_t width,
                                                         uint32_t height) {
    std::vector<StageTexture>& textures = runtime.textures;
    const auto fits = [&](const StageTexture& t) {
        return t->width == width && t->height == height && is_idle(t);
    };
    // The rotation keeps the order of the others. The texture isn't cleared, so it may still show
    // its earlier contents.
    if (const auto at = std::ranges::find_if(textures, fits); at != textures.end()) {
        std::rotate(at, at + 1, textures.end());
        return textures.back();
    }
    // Trimming happens only when no texture fits, and before the new one is added.
    drop_oldest_idle(textures);
    StageGpu& gpu = *runtime.gpu;
    auto made = std::make_shared<GpuTexture>();
    const WGPUTextureDescriptor descriptor{.label = "stage-fx",
                                           .usage = stage_texture_usage | WGPUTextureUsage_StorageBinding,
                                           .size = {width, height},
                                           .format = made->format};
    GpuScope scope(gpu);
    made->texture = GpuHandle(wgpuDeviceCreateTexture(gpu.device, &descriptor));
    made->view = GpuHandle(wgpuTextureCreateView(made->texture, nullptr));
    // Returning here keeps a texture that failed out of the list.
    if (auto fault = scope.close())
        return fail(EffectError::Gpu{fill("효과 텍스처 {}×{} — {}", width, height, fault->text)});
    made->width = width;
    made->height = height;
    made->usage = descriptor.usage;
    made->device = gpu.identity;
    textures.push_back(made);
    // The caller's copy raises the use count, which keeps the texture from being handed out again
    // until the caller lets go of it.
    return textures.back();
}

}  // namespace stage
