/*
 * Builds pipelines from a shared prelude and a fragment shader, binds their resources and records
 * the passes. draw_texture runs the whole chain: it creates the target, gets the pipeline from the
 * device's pool, binds the parameters and textures, and records one draw. Nothing is submitted
 * here, so a target has its pixels only after the caller has submitted the commands. GPU errors
 * are caught in scopes and returned, except in create_fullscreen_pipeline and record_pass, which
 * open none.
 */
#include "stage-gpu/fullscreen.h"

#include "base/message.h"
#include "stage-gpu/pool.h"
#include "stage-gpu/shaders/fullscreen.wgsl.h"
#include "stage-gpu/shaders/numbers.wgsl.h"

namespace stage {

std::string_view shader_numbers() {
    return shaders::numbers;
}

std::string_view shader_prelude() {
    // Joined once, on first use, and kept until the process ends, so the returned view stays
    // valid.
    static const std::string text = std::string(shaders::numbers) + std::string(shaders::fullscreen);
    return text;
}

GpuPipeline create_fullscreen_pipeline(StageGpu& gpu, std::string_view fragment, std::string_view name,
                                       WGPUTextureFormat format) {
    std::string text(shader_prelude());
    text += fragment;
    WGPUShaderSource source;
    // `source` only points to the text, which must therefore live until the module has been
    // created.
    source.code = text;
    WGPULabelled module_descriptor{&source.chain, name};
    GpuHandle module(wgpuDeviceCreateShaderModule(gpu.device, &module_descriptor));

    WGPUColorTarget target{.format = format};
    WGPUFragmentState state{.module = module, .entryPoint = name, .targetCount = 1, .targets = &target};
    WGPURenderPipelineDescriptor descriptor{
        .label = name, .vertex = {.module = module, .entryPoint = "fullscreen"}, .fragment = &state};
    GpuPipeline made;
    made.pipeline = GpuHandle(wgpuDeviceCreateRenderPipeline(gpu.device, &descriptor));
    // The descriptor names no layout, so the library derives one from the shader. It covers only
    // bindings that the shader really uses; a bind group with others doesn't match it.
    made.layout = GpuHandle(wgpuRenderPipelineGetBindGroupLayout(made.pipeline, 0));
    return made;
}

Result<const GpuPipeline*, GpuResourceError> fullscreen_pipeline(StageGpu& gpu, std::string_view fragment,
                                                                 std::string_view name,
                                                                 WGPUTextureFormat format) {
    auto& pipelines = gpu.pool->pipelines;
    // The key holds the address of the source, not its content. Another text at the same address,
    // with the same name and format, would get the old pipeline.
    auto found = pipelines.find(std::tuple(fragment.data(), name, format));
    if (found != pipelines.end()) return &found->second;
    GpuScope scope(gpu);
    GpuPipeline made = create_fullscreen_pipeline(gpu, fragment, name, format);
    // A pipeline that failed is not stored, so the next call compiles it again.
    if (auto fault = scope.close()) return fail(gpu_scope_error(name, *fault));
    // The name is copied into the key, as the caller's view may end sooner. The result points into
    // the pool and must not be used after it is gone.
    return &pipelines.emplace(std::tuple(fragment.data(), std::string(name), format), made).first->second;
}

Result<GpuHandle<WGPUBindGroup>, GpuResourceError> create_bind_group(GpuCommands& commands,
                                                                     WGPUBindGroupLayout layout,
                                                                     std::span<const GpuBinding> bindings) {
    // There is room for 16 bindings, and callers must not pass more. The position in the span is
    // the binding number in the shader.
    std::array<WGPUBindGroupEntry, 16> entries;
    for (size_t i = 0; i < bindings.size(); ++i) {
        const GpuBinding& binding = bindings[i];
        entries[i] = {.binding = uint32_t(i)};
        if (binding.texture) {
            entries[i].textureView = binding.texture->view;
            // The recorded commands use the texture after this call has returned, when the caller
            // may have dropped it.
            commands.hold(binding.texture);
        } else {
            entries[i].buffer = binding.buffer.buffer;
            entries[i].offset = binding.buffer.offset;
            entries[i].size = binding.buffer.size;
        }
    }
    WGPUBindGroupDescriptor descriptor{
        .layout = layout, .entryCount = bindings.size(), .entries = entries.data()};
    GpuScope scope(commands.gpu);
    GpuHandle group(wgpuDeviceCreateBindGroup(commands.gpu.device, &descriptor));
    if (auto fault = scope.close())
        return fail(gpu_scope_error(fill("GPU {}", commands.gpu.identity), *fault));
    return group;
}

void record_pass(GpuCommands& commands, const StageTexture& target, WGPUColor clear,
                 std::span<const GpuDraw> draws) {
    WGPUColorAttachment attachment{.view = target->view, .clearValue = clear};
    WGPURenderPassDescriptor descriptor{.colorAttachmentCount = 1, .colorAttachments = &attachment};
    GpuHandle pass(wgpuCommandEncoderBeginRenderPass(commands.encoder, &descriptor));
    for (const GpuDraw& draw : draws) {
        wgpuRenderPassEncoderSetPipeline(pass, draw.pipeline->pipeline);
        wgpuRenderPassEncoderSetBindGroup(pass, 0, draw.bindings, 0, nullptr);
        auto [x, y, width, height] = draw.scissor;
        wgpuRenderPassEncoderSetScissorRect(pass, x, y, width, height);
        // Three vertices without a vertex buffer: the prelude's vertex stage has to place them by
        // their index. The scissor set above limits which pixels are drawn.
        wgpuRenderPassEncoderDraw(pass, 3, 1, 0, 0);
    }
    // The encoder can't record anything else or be finished while a pass is open.
    wgpuRenderPassEncoderEnd(pass);
    commands.hold(target);
}

Result<void, GpuResourceError> run_fullscreen_pass(GpuCommands& commands, const GpuPipeline& pipeline,
                                                   const StageTexture& target,
                                                   std::span<const std::byte> parameters,
                                                   std::initializer_list<GpuBinding> more) {
    std::vector<GpuBinding> bindings;
    // Without parameters the others move up: two textures get bindings 1 and 2 after parameters,
    // but 0 and 1 without them.
    if (!parameters.empty()) bindings.push_back(TRY(commands.parameters(parameters)));
    bindings.insert(bindings.end(), more);
    GpuDraw draw{&pipeline,
                 TRY(create_bind_group(commands, pipeline.layout, bindings)),
                 {0, 0, target->width, target->height}};
    record_pass(commands, target, {}, {&draw, 1});
    return {};
}

Result<StageTexture, GpuResourceError> draw_texture(GpuCommands& commands, const NewTexture& wanted,
                                                    std::span<const std::byte> parameters,
                                                    std::initializer_list<GpuBinding> more) {
    // Unpacks by position, so this order must match the fields of NewTexture.
    auto [label, fragment, entry, width, height, format] = wanted;
    StageTexture target = TRY(create_stage_texture(commands.gpu, label, width, height, format));
    const GpuPipeline* pipeline = TRY(fullscreen_pipeline(commands.gpu, fragment, entry, format));
    TRY(run_fullscreen_pass(commands, *pipeline, target, parameters, more));
    return target;
}

}  // namespace stage
