// Executes effects: keeps compiled shaders, and draws the passes of a run one after another.
#pragma once

#include <map>
#include <memory>

#include "stage-fx/effect.h"
#include "stage-gpu/fullscreen.h"
#include "stage-gpu/picture.h"

namespace stage {

// A picture in the working format, and its position on the layer's grid.
struct EffectTexture {
    Picture picture;
    int32_t x = 0, y = 0;

    PixelRect rect() const { return {x, y, picture.width(), picture.height()}; }
};

struct CustomEffect;

// Where shaders find their inputs, and where compute shaders write.
struct EffectLayout {
    GpuHandle<WGPUBindGroupLayout> group;
    GpuHandle<WGPUPipelineLayout> pipeline;
};

using ShaderEntry = std::pair<std::string, std::string>;  // a shader and one of its entry points

// What the compiler has said about a text, so that it needn't read it again for every edit and frame.
struct RefusedShader {
    std::string source;
    EffectError fault;
};

// There is one for each device, used only by the thread that draws.
struct EffectRuntime {
    SharedGpu gpu;
    bool on_cpu = false;  // use the loops of passes that have one
    EffectLayout drawing, computing;
    std::map<std::string, GpuHandle<WGPUShaderModule>, std::less<>> modules;  // by shader
    std::map<ShaderEntry, GpuPipeline> pipelines;
    std::map<ShaderEntry, GpuHandle<WGPUComputePipeline>> compute_pipelines;
    std::map<std::string, std::shared_ptr<const CustomEffect>, std::less<>> custom;  // by id
    uint64_t clock = 0;                                         // counts how often custom effects are used
    std::map<std::string, RefusedShader, std::less<>> refused;  // the latest wrong text of each shader
};
Result<std::shared_ptr<EffectRuntime>, EffectError> create_effect_runtime(SharedGpu gpu);
// For tests and measurements: lets the caller choose whether to use loops.
Result<std::shared_ptr<EffectRuntime>, EffectError> create_effect_runtime(SharedGpu gpu, bool on_cpu);

// The first source compiled under a name is used from then on.
Result<const GpuPipeline*, EffectError> effect_pipeline(EffectRuntime& runtime, std::string_view shader,
                                                        std::string_view source, std::string_view entry);
Result<WGPUComputePipeline, EffectError> compute_pipeline(EffectRuntime& runtime, std::string_view shader,
                                                          std::string_view source, std::string_view entry);
void forget_shader_kind(EffectRuntime& runtime, std::string_view shader);

// Executes the passes needed for `result`. `given` are the pictures that existed before the first pass.
Result<EffectTexture, EffectError> draw_passes(EffectRuntime& runtime, const PassContext& run,
                                               std::span<const EffectTexture> given, const PassImage& result);
Result<void, EffectError> submit_effect_commands(GpuCommands& commands);

// The message begins with "{label}: 표본 1개인".
Result<void, EffectError> check_effect_texture(const EffectTexture& texture, std::string_view label);
EffectError gpu_effect_error(const GpuResourceError& error);

}  // namespace stage
