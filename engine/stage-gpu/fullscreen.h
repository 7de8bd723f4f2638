// Passes that draw a single triangle over a whole texture, or over rectangles within it.
#pragma once

#include <array>
#include <initializer_list>

#include "stage-gpu/objects.h"

namespace stage {

// The beginning of every fragment shader in the engine: the vertex stage, `linear`, `srgb_encode`, `pcg`,
// `noise`, `work` and `sample_pixel`.
std::string_view shader_prelude();
// Only `pcg` and `work`, for shaders that have their own vertex stage.
std::string_view shader_numbers();

struct GpuPipeline {
    GpuHandle<WGPURenderPipeline> pipeline;
    GpuHandle<WGPUBindGroupLayout> layout;  // for bind group 0
};

// Compiles the prelude together with a fragment shader that defines the entry point `name`. Errors go to the
// caller's scope.
GpuPipeline create_fullscreen_pipeline(StageGpu& gpu, std::string_view fragment, std::string_view name,
                                       WGPUTextureFormat format);

// The same, but compiled on first use and kept with the device. The source text must never move in memory.
Result<const GpuPipeline*, GpuResourceError> fullscreen_pipeline(
    StageGpu& gpu, std::string_view fragment, std::string_view name,
    WGPUTextureFormat format = WGPUTextureFormat_RGBA16Float);

// What a shader gets at one binding.
struct GpuBinding {
    GpuBuffer buffer;
    StageTexture texture;

    GpuBinding(GpuBuffer buffer) : buffer(std::move(buffer)) {}
    GpuBinding(StageTexture texture) : texture(std::move(texture)) {}
};
Result<GpuHandle<WGPUBindGroup>, GpuResourceError> create_bind_group(GpuCommands& commands,
                                                                     WGPUBindGroupLayout layout,
                                                                     std::span<const GpuBinding> bindings);

struct GpuDraw {
    const GpuPipeline* pipeline;
    GpuHandle<WGPUBindGroup> bindings;
    std::array<uint32_t, 4> scissor;  // x, y, width and height in the target
};
// Records a render pass that clears the target and performs these draws.
void record_pass(GpuCommands& commands, const StageTexture& target, WGPUColor clear,
                 std::span<const GpuDraw> draws);

// Records a draw over the whole target. Binding 0 holds the parameters, if any, and the others follow in
// order.
Result<void, GpuResourceError> run_fullscreen_pass(GpuCommands& commands, const GpuPipeline& pipeline,
                                                   const StageTexture& target,
                                                   std::span<const std::byte> parameters,
                                                   std::initializer_list<GpuBinding> more);

// The same, but draws into a new texture.
struct NewTexture {
    std::string_view label, fragment, entry;
    uint32_t width = 0, height = 0;
    WGPUTextureFormat format = WGPUTextureFormat_RGBA16Float;
};
Result<StageTexture, GpuResourceError> draw_texture(GpuCommands& commands, const NewTexture& wanted,
                                                    std::span<const std::byte> parameters,
                                                    std::initializer_list<GpuBinding> more);

}  // namespace stage
