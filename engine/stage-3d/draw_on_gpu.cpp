// Draws clouds in passes on the GPU.
#include "stage-3d/draw.h"
#include "stage-3d/shaders/cloud.wgsl.h"
#include "stage-3d/tiles.h"

#include <algorithm>
#include <bit>

#include "base/parallel.h"

namespace stage {
namespace {

// Collects errors of the GPU library while objects are created.
template <class Make>
auto with_gpu_errors(StageGpu& gpu, const Make& make) -> Result<decltype(make()), ThreeDError> {
    // Has to be open before `make` runs, since the library reports errors to the scope and not
    // through the returned handle. If there was an error, the object is dropped with `made`.
    GpuScope scope(gpu);
    auto made = make();
    if (auto fault = scope.close()) return fail(ThreeDError::Detail{fault->text});
    return made;
}

GpuPipeline create_cloud_pipeline(StageGpu& gpu, WGPUShaderModule module, std::string_view entry) {
    const bool adds = entry == "add";  // writes into a buffer instead of a texture
    // Every pass has a colour target attached, so this pipeline needs one too. A mask of 0 keeps
    // its fragments from changing the picture.
    const WGPUColorTarget target{.format = WGPUTextureFormat_RGBA16Float,
                                 .writeMask = adds ? 0 : WGPUColorWriteMask_All};
    const WGPUFragmentState fragment{
        .module = module, .entryPoint = entry, .targetCount = 1, .targets = &target};
    const WGPURenderPipelineDescriptor descriptor{
        .label = entry,
        .vertex = {.module = module, .entryPoint = adds ? "quad" : "fullscreen"},
        .fragment = &fragment};
    GpuPipeline made;
    made.pipeline = GpuHandle(wgpuDeviceCreateRenderPipeline(gpu.device, &descriptor));
    // The descriptor names no layout, so the library derives one from the bindings that the entry
    // points use. A pass must therefore bind exactly those places, and its group fits no other
    // pipeline.
    made.layout = GpuHandle(wgpuRenderPipelineGetBindGroupLayout(made.pipeline, 0));
    return made;
}

// Returns the old buffer or a larger one. New buffers hold zeros.
Result<void, ThreeDError> grow_buffer(StageGpu& gpu, GpuBuffer& buffer, std::string_view label,
                                      uint64_t size) {
    // Growing doesn't copy the old contents. That suits both uses: instances are written anew for
    // each picture, and sums have to start at 0.
    if (buffer.buffer && buffer.size >= size) return {};
    buffer = TRY(with_gpu_errors(gpu, [&] {
        const WGPUBufferDescriptor descriptor{
            .label = label, .usage = WGPUBufferUsage_Storage | WGPUBufferUsage_CopyDst, .size = size};
        return GpuBuffer{GpuHandle(wgpuDeviceCreateBuffer(gpu.device, &descriptor)), 0, size};
    }));
    return {};
}

Result<void, ThreeDError> upload_instances(CloudRenderer& renderer, std::span<const Instance> instances) {
    StageGpu& gpu = *renderer.gpu;
    // Grows in powers of two, so that a growing cloud doesn't need a new buffer for every frame.
    const uint64_t most = std::min(gpu.limits.maxBufferSize, gpu.limits.maxStorageBufferBindingSize);
    // Five instances get room for eight, and the next new buffer comes with the ninth. An empty
    // list still gets one record, because an empty buffer can't be bound.
    const uint64_t records = std::bit_ceil(std::max<uint64_t>(instances.size(), 1));
    // Rounding up could pass the device's limit even where the list itself fits, so the size stops
    // at the most whole records allowed.
    const uint64_t size = std::min(records, most / sizeof(Instance)) * sizeof(Instance);
    TRY(grow_buffer(gpu, renderer.instances, "cloud input", size));
    GpuScope scope(gpu);
    if (!instances.empty())
        wgpuQueueWriteBuffer(gpu.queue, renderer.instances.buffer, 0, instances.data(),
                             instances.size_bytes());
    if (auto fault = scope.close()) return fail(ThreeDError::Detail{fault->text});
    return {};
}

// The result starts with one offset per tile and a final end, followed by the instance numbers
// they refer to. Offsets count from the start of the whole vector: with two tiles and {3, 5, 6,
// …}, the first tile owns entries 3 and 4 and the second owns entry 5.
TileLists list_sorted_tiles(const CloudPicture& picture) {
    const TileGrid grid = shader_tiles(picture.width, picture.height);
    TileLists lists = build_tile_lists(grid, picture.list.instances);
    const std::span<const double> depths = picture.list.depths;
    // One check of the whole cloud saves sorting each tile. It relies on the tile lists keeping
    // the order of the instances.
    if (sorted_far_to_near(depths)) return lists;
    // Tiles own separate ranges of the vector, so threads can sort them without locks.
    parallel_ranges(grid.count(), 64, [&](size_t begin, size_t end) {
        for (size_t tile = begin; tile < end; ++tile)
            sort_by_depth(std::span(lists).subspan(lists[tile], lists[tile + 1] - lists[tile]), depths);
    });
    return lists;
}

struct Binding {
    uint32_t place;
    GpuBinding what;
};
// The defaults draw one triangle that covers the picture. The `add` pass replaces them with six
// vertices for each instance.
struct CloudPass {
    const GpuPipeline& pipeline;
    std::vector<Binding> bindings;
    uint32_t vertices = 3, instances = 1;
};
Result<void, ThreeDError> run_cloud_pass(GpuCommands& commands, const StageTexture& target,
                                         const CloudPass& run) {
    std::vector<WGPUBindGroupEntry> entries;
    for (const Binding& binding : run.bindings) {
        WGPUBindGroupEntry& entry = entries.emplace_back();
        entry.binding = binding.place;
        if (binding.what.texture) {
            entry.textureView = binding.what.texture->view;
            commands.hold(binding.what.texture);
        } else {
            entry.buffer = binding.what.buffer.buffer;
            entry.offset = binding.what.buffer.offset;
            entry.size = binding.what.buffer.size;
        }
    }
    // Made before the pass begins, so that returning early with an error leaves no pass open in
    // the encoder.
    const GpuHandle group = TRY(with_gpu_errors(commands.gpu, [&] {
        const WGPUBindGroupDescriptor descriptor{
            .layout = run.pipeline.layout, .entryCount = entries.size(), .entries = entries.data()};
        return GpuHandle(wgpuDeviceCreateBindGroup(commands.gpu.device, &descriptor));
    }));
    const WGPUColorAttachment attachment{.view = target->view};
    const WGPURenderPassDescriptor descriptor{.colorAttachmentCount = 1, .colorAttachments = &attachment};
    GpuHandle pass(wgpuCommandEncoderBeginRenderPass(commands.encoder, &descriptor));
    wgpuRenderPassEncoderSetPipeline(pass, run.pipeline.pipeline);
    wgpuRenderPassEncoderSetBindGroup(pass, 0, group, 0, nullptr);
    wgpuRenderPassEncoderDraw(pass, run.vertices, run.instances, 0, 0);
    wgpuRenderPassEncoderEnd(pass);
    commands.hold(target);
    return {};
}

}  // namespace

// Keeps only the error's text, so callers can't tell the kinds of GPU errors apart afterwards.
ThreeDError::ThreeDError(const GpuResourceError& error) : what(Detail{fmt_gpu_resource_error(error)}) {}

Result<void, ThreeDError> create_cloud_pipelines(CloudRenderer& renderer) {
    StageGpu& gpu = *renderer.gpu;
    const GpuHandle module = TRY(with_gpu_errors(gpu, [&] {
        WGPUShaderSource source;
        // Has to outlive the call that creates the module, as the source only refers to the text.
        const std::string text = std::string(shader_prelude()) + std::string(shaders::cloud);
        source.code = text;
        const WGPULabelled descriptor{&source.chain, "stage-3d"};
        return GpuHandle(wgpuDeviceCreateShaderModule(gpu.device, &descriptor));
    }));
    auto make = [&](std::string_view entry) {
        return with_gpu_errors(gpu, [&] { return create_cloud_pipeline(gpu, module, entry); });
    };
    renderer.add = TRY(make("add"));
    renderer.resolve = TRY(make("resolve"));
    renderer.normal = TRY(make("normal"));
    // Stands in when a picture has no sprites, because the shader's texture binding has to be
    // filled either way.
    renderer.empty_atlas = TRY(create_stage_texture(gpu, "empty atlas", 1, 1));
    return {};
}

// If near covers far, a single pass draws everything from lists of instances per tile, sorted by
// depth. Otherwise order doesn't matter: one pass adds the instances up in `sums` and a second
// turns the sums into the picture. Both ways record into the same commands, which are submitted
// once at the end.
Result<Picture, ThreeDError> draw_cloud_on_gpu(CloudRenderer& renderer, const CloudPicture& picture) {
    StageGpu& gpu = *renderer.gpu;
    const auto [width, height] = FrameSize{picture.width, picture.height};
    const uint32_t count = uint32_t(picture.list.instances.size());
    const StageTexture atlas = picture.atlas ? TRY(picture.atlas.texture(gpu)) : renderer.empty_atlas;
    TRY(upload_instances(renderer, picture.list.instances));
    StageTexture target = TRY(create_stage_texture(gpu, "3D cloud", width, height));

    GpuCommands commands(gpu);
    const uint32_t frame_values[] = {width, height, count, 0};
    const GpuBuffer frame = TRY(commands.parameters(bytes_of(frame_values)));
    if (picture.normal) {
        const TileLists tiles = list_sorted_tiles(picture);
        const GpuBuffer lists =
            TRY(create_stage_params_buffer(gpu, std::as_bytes(std::span(tiles)), WGPUBufferUsage_Storage));
        TRY(run_cloud_pass(commands, target,
                           {renderer.normal, {{0, frame}, {1, renderer.instances}, {3, lists}, {4, atlas}}}));
    } else {
        // Four numbers of four bytes for each pixel, so 1920 × 1080 needs 33,177,600 bytes. The
        // cast comes first because the product can exceed 32 bits, as it does at 16384 × 16384.
        TRY(grow_buffer(gpu, renderer.sums, "cloud Q16", uint64_t(width) * height * 16));
        TRY(run_cloud_pass(
            commands, target,
            {renderer.add, {{0, frame}, {1, renderer.instances}, {2, renderer.sums}, {4, atlas}}, 6, count}));
        // Has to follow the pass that fills the sums. It also runs for an empty cloud, where the
        // pass before it draws nothing.
        TRY(run_cloud_pass(commands, target, {renderer.resolve, {{0, frame}, {2, renderer.sums}}}));
    }
    if (auto sent = commands.submit(); !sent) {
        // Without a buffer, the next picture makes grow_buffer create a new one, which holds zeros
        // again.
        renderer.sums = {};  // may hold half a picture
        return fail(sent.error());
    }
    return Picture(std::move(target), PixelRepresentation::LinearPremul16F);
}

}  // namespace stage
