// What carries effects out: compiled shaders, and the passes of a run drawn one after another.
#pragma once

#include <map>
#include <memory>

#include "stage-fx/effect.h"
#include "stage-gpu/fullscreen.h"
#include "stage-gpu/picture.h"

namespace stage {

// A picture in the working format, and where it lies on the layer's grid.
struct EffectTexture {
    Picture picture;
    int32_t x = 0, y = 0;

    PixelRect rect() const { return {x, y, picture.width(), picture.height()}; }
};

struct CustomEffect;

// Where shaders find what they read, and for compute shaders what they write.
struct EffectLayout {
    GpuHandle<WGPUBindGroupLayout> group;
    GpuHandle<WGPUPipelineLayout> pipeline;
};

using ShaderEntry = std::pair<std::string, std::string>;  // a shader and its entry point

// One for each device, used by the thread that draws.
struct EffectRuntime {
    SharedGpu gpu;
    bool on_cpu = false;  // passes that have a loop are drawn by it
    EffectLayout drawing, computing;
    std::map<std::string, GpuHandle<WGPUShaderModule>, std::less<>> modules;  // by shader
    std::map<ShaderEntry, GpuPipeline> pipelines;
    std::map<ShaderEntry, GpuHandle<WGPUComputePipeline>> compute_pipelines;
    std::map<std::string, std::shared_ptr<const CustomEffect>, std::less<>> custom;  // by id
    uint64_t clock = 0;  // counts the uses of custom effects
};
Result<std::shared_ptr<EffectRuntime>, EffectError> create_effect_runtime(SharedGpu gpu);
// For tests and measurements: with loops or without.
Result<std::shared_ptr<EffectRuntime>, EffectError> create_effect_runtime(SharedGpu gpu, bool on_cpu);

// The first source that is compiled under a name serves it from then on.
Result<const GpuPipeline*, EffectError> effect_pipeline(EffectRuntime& runtime, std::string_view shader,
                                                        std::string_view source, std::string_view entry);
Result<WGPUComputePipeline, EffectError> compute_pipeline(EffectRuntime& runtime, std::string_view shader,
                                                          std::string_view source, std::string_view entry);
void forget_shader_kind(EffectRuntime& runtime, std::string_view shader);

// Carries out the passes that `result` needs. `given` are the pictures that existed before the first of them.
Result<EffectTexture, EffectError> draw_passes(EffectRuntime& runtime, const PassContext& run,
                                               std::span<const EffectTexture> given, const PassImage& result);
Result<void, EffectError> submit_effect_commands(GpuCommands& commands);

// "{label}: 표본 1개인 …"
Result<void, EffectError> check_effect_texture(const EffectTexture& texture, std::string_view label);
EffectError gpu_effect_error(const GpuResourceError& error);

}  // namespace stage
