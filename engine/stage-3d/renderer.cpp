/*
 * Turns scenes and particles into pictures. Both ways in first make a list of instances within the
 * device's limits, then pass it to draw_cloud_instances, which checks the size of the tile lists
 * and draws on the GPU or the processor, as chosen when the renderer was created. A bad source,
 * list or tile count returns an error before anything is drawn.
 */
#include "stage-3d/renderer.h"

#include <algorithm>

#include "base/message.h"
#include "stage-3d/draw.h"
#include "stage-3d/tiles.h"

namespace stage {
namespace {

CloudLimits limits_of(const StageGpu& gpu) {
    // A buffer must be both allocated and bound whole, so the smaller limit counts.
    return {.side = gpu.limits.maxTextureDimension2D,
            .buffer = std::min(gpu.limits.maxBufferSize, gpu.limits.maxStorageBufferBindingSize)};
}

// The pieces of a picture are read texel by texel, so the shader must be able to bind it.
Result<void, ThreeDError> check_source(const Picture& source) {
    if (source.representation() == PixelRepresentation::LinearPremul16F &&
        std::max(source.width(), source.height()) <= max_texture_side && check_working(source))
        return {};
    return fail(ThreeDError::Detail{
        fill("입자 그림은 {}px 이하 단일 표본 LinearPremul16F 텍스처 한 장이어야 한다", max_texture_side)});
}

}  // namespace

Result<std::shared_ptr<CloudRenderer>, ThreeDError> create_cloud_renderer(SharedGpu gpu) {
    // Read before the call, since gpu may be moved from before the other argument is evaluated.
    const bool software = gpu->software;
    return create_cloud_renderer(std::move(gpu), software);
}

Result<std::shared_ptr<CloudRenderer>, ThreeDError> create_cloud_renderer(SharedGpu gpu, bool on_cpu) {
    auto renderer = std::make_shared<CloudRenderer>();
    renderer->gpu = std::move(gpu);
    renderer->on_cpu = on_cpu;
    // A renderer for the processor gets no pipelines, so on_cpu must stay as it was set here.
    if (!on_cpu) TRY(create_cloud_pipelines(*renderer));
    return renderer;
}

Result<Picture, ThreeDError> draw_cloud_instances(CloudRenderer& renderer, const CloudPicture& picture) {
    // The limit applies wherever the cloud is drawn, so that a document looks the same on every machine.
    if (picture.normal) {
        const TileGrid grid = shader_tiles(picture.width, picture.height);
        // One start for each tile, one end for the last, then the entries. At 1920 × 1080 that
        // makes 240 · 135 + 1 = 32401 numbers before the first entry.
        const uint64_t entries = grid.count() + 1 + count_tile_entries(grid, picture.list.instances);
        // Entries take four bytes each.
        if (entries > limits_of(*renderer.gpu).buffer / 4)
            return three_d_fail("보통 합성의 칸별 목록이 GPU 버퍼 한도를 넘었다");
    }
    return renderer.on_cpu ? draw_cloud_on_cpu(renderer, picture) : draw_cloud_on_gpu(renderer, picture);
}

Result<Picture, ThreeDError> render_cloud(CloudRenderer& renderer, const CloudScene& scene) {
    const CloudDrawList list = TRY(list_cloud_instances(scene, limits_of(*renderer.gpu)));
    return draw_cloud_instances(
        renderer, {scene.width, scene.height, list, scene.settings.blend == CloudBlend::Normal});
}

Result<Picture, ThreeDError> render_particles(CloudRenderer& renderer, uint32_t width, uint32_t height,
                                              const CloudSettings& settings,
                                              std::span<const CloudParticle> particles,
                                              const Picture& source) {
    // Stays unset without a source, as when there are only discs.
    std::optional<FrameSize> size;
    if (source) {
        TRY(check_source(source));
        size = {source.width(), source.height()};
    }
    const CloudDrawList list =
        TRY(list_particle_instances(width, height, settings, particles, size, limits_of(*renderer.gpu)));
    return draw_cloud_instances(renderer,
                                {width, height, list, settings.blend == CloudBlend::Normal, source});
}

}  // namespace stage
