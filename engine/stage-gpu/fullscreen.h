// Passes that draw one triangle over a whole texture, or over rectangles of it.
#pragma once

#include <array>
#include <initializer_list>

#include "stage-gpu/objects.h"

namespace stage {

// What every fragment shader of the engine starts with: the vertex stage, `linear`, `srgb_encode`, `pcg`,
// `noise`, `work` and `sample_pixel`.
std::string_view shader_prelude();
// Only `pcg` and `work`, for shaders that bring a vertex stage of their own.
std::string_view shader_numbers();

struct GpuPipeline {
    GpuHandle<WGPURenderPipeline> pipeline;
    GpuHandle<WGPUBindGroupLayout> layout;  // of bind group 0
};

// Compiles the prelude with a fragment source that defines the entry point `name`. Errors go to the caller's
// scope.
GpuPipeline create_fullscreen_pipeline(StageGpu& gpu, std::string_view fragment, std::string_view name,
                                       WGPUTextureFormat format);

// The same, compiled on first use and kept with the device. The source must be a text that never moves.
Result<const GpuPipeline*, GpuResourceError> fullscreen_pipeline(
    StageGpu& gpu, std::string_view fragment, std::string_view name,
    WGPUTextureFormat format = WGPUTextureFormat_RGBA16Float);

// What a shader finds at one binding.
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
    std::array<uint32_t, 4> scissor;  // x, y, width, height in the target
};
// One render pass that clears the target and makes these draws.
void record_pass(GpuCommands& commands, const StageTexture& target, WGPUColor clear,
                 std::span<const GpuDraw> draws);

// Records one draw over the whole target. Binding 0 is the parameter block, if there is one, and the others
// follow in order.
Result<void, GpuResourceError> run_fullscreen_pass(GpuCommands& commands, const GpuPipeline& pipeline,
                                                   const StageTexture& target,
                                                   std::span<const std::byte> parameters,
                                                   std::initializer_list<GpuBinding> more);

// The same into a new texture.
struct NewTexture {
    std::string_view label, fragment, entry;
    uint32_t width = 0, height = 0;
    WGPUTextureFormat format = WGPUTextureFormat_RGBA16Float;
};
Result<StageTexture, GpuResourceError> draw_texture(GpuCommands& commands, const NewTexture& wanted,
                                                    std::span<const std::byte> parameters,
                                                    std::initializer_list<GpuBinding> more);

}  // namespace stage
