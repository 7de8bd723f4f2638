/*
 * Makes and keeps the GPU objects that effects are drawn with. Creating a runtime builds one
 * binding layout for drawing and one for computing. A request for a pipeline first looks in the
 * runtime's maps, then gets the shader's module, compiling it if needed, and builds the pipeline
 * with the matching layout. Creation is enclosed in a GpuScope, and an object enters a map only
 * after its scope has closed without a fault, so a failed one is tried again at the next request.
 */
#include "stage-fx/runtime.h"

#include <algorithm>

#include "base/match.h"
#include "base/message.h"
#include "stage-fx/shaders/effect_common.wgsl.h"

namespace stage {
namespace {

constexpr WGPUFlags WGPUShaderStage_Compute = 4;
constexpr uint32_t WGPUStorageTextureAccess_WriteOnly = 2;

// The shared numbers, under the names that authors of effects know.
const std::string& common_text() {
    // Built at the first call and kept, since it is added to the text of each module.
    static const std::string text = [] {
        std::string numbers(shader_numbers());
        // Renames calls and the definition alike: "pcg(" becomes "hash(". The search goes on from
        // the replaced place, and the new name doesn't contain the old one, so the loop ends.
        for (size_t at = 0; (at = numbers.find("pcg(", at)) != std::string::npos;)
            numbers.replace(at, 3, "hash");
        return numbers + std::string(shaders::effect_common);
    }();
    return text;
}

// Puts what was being made before the device's own text, and keeps whether it was a validation
// fault.
EffectError scope_error(std::string_view context, const GpuFault& fault) {
    return EffectError::Gpu{fill("{} — {}", context, fault.text), fault.validation};
}

// The order of the calls is the contract with the shaders, because an entry's binding is its
// index. Two uniform buffers take 0 and 1, then come the input textures, then the storage buffer.
// With four inputs, for example, the textures would be 2 to 5 and the buffer 6. A new entry in the
// middle shifts the bindings after it.
std::vector<WGPUBindGroupLayoutEntry> layout_entries(bool computing) {
    std::vector<WGPUBindGroupLayoutEntry> entries;
    // The returned reference is valid only until the next call, which may move the entries. Each
    // use therefore fills its entry at once.
    const auto add = [&]() -> WGPUBindGroupLayoutEntry& {
        const auto binding = uint32_t(entries.size());
        const WGPUFlags stage = computing ? WGPUFlags(WGPUShaderStage_Compute) : WGPUShaderStage_Fragment;
        return entries.emplace_back(WGPUBindGroupLayoutEntry{.binding = binding, .visibility = stage});
    };
    for (int i = 0; i < 2; ++i) add().buffer.type = WGPUBufferBindingType_Uniform;
    // Unfilterable textures can't be read through a filtering sampler, and the layout has no
    // sampler. Shaders load single texels and interpolate themselves if they need to.
    for (size_t i = 0; i < max_pass_inputs; ++i)
        add().texture = {.sampleType = WGPUTextureSampleType_UnfilterableFloat,
                         .viewDimension = WGPUTextureViewDimension_2D};
    add().buffer.type = WGPUBufferBindingType_ReadOnlyStorage;
    // A compute shader has no colour target, so its output is one more binding. It comes last,
    // which leaves the other numbers equal in both layouts.
    if (computing)
        add().storageTexture = {.access = WGPUStorageTextureAccess_WriteOnly,
                                .format = WGPUTextureFormat_RGBA16Float,
                                .viewDimension = WGPUTextureViewDimension_2D};
    return entries;
}

// Doesn't check for faults itself. The caller must hold a GpuScope open around it.
EffectLayout create_layout(StageGpu& gpu, bool computing) {
    const std::vector<WGPUBindGroupLayoutEntry> entries = layout_entries(computing);
    const WGPUBindGroupLayoutDescriptor group{
        .label = "stage-fx", .entryCount = entries.size(), .entries = entries.data()};
    EffectLayout layout;
    layout.group = GpuHandle(wgpuDeviceCreateBindGroupLayout(gpu.device, &group));
    const WGPUBindGroupLayout groups[] = {layout.group};
    const WGPUPipelineLayoutDescriptor pipeline{
        .label = "stage-fx", .bindGroupLayoutCount = 1, .bindGroupLayouts = groups};
    layout.pipeline = GpuHandle(wgpuDeviceCreatePipelineLayout(gpu.device, &pipeline));
    return layout;
}

// Modules are found by the shader's name alone. The returned handle is borrowed from the map and
// ends with forget_shader_kind.
Result<WGPUShaderModule, EffectError> ensure_effect_module(EffectRuntime& runtime, std::string_view shader,
                                                           std::string_view source) {
    if (auto found = runtime.modules.find(shader); found != runtime.modules.end()) return found->second.get();
    // The effect's own text comes first, so line numbers in the compiler's messages count from its
    // beginning. WGSL allows names to be used before they are declared, so the shared text may
    // follow.
    const std::string text = std::string(source) + common_text();
    WGPUShaderSource code;
    code.code = text;
    const WGPULabelled descriptor{&code.chain, shader};
    GpuScope scope(*runtime.gpu);
    GpuHandle module(wgpuDeviceCreateShaderModule(runtime.gpu->device, &descriptor));
    if (auto fault = scope.close()) return fail(scope_error(shader, *fault));
    return runtime.modules.emplace(shader, std::move(module)).first->second.get();
}

}  // namespace

EffectError gpu_effect_error(const GpuResourceError& error) {
    return match(
        error.what, [](const GpuError& e) { return EffectError::Gpu{fmt_gpu_error(e)}; },
        [](const auto& e) { return EffectError::Gpu{e.message}; });
}

Result<std::shared_ptr<EffectRuntime>, EffectError> create_effect_runtime(SharedGpu gpu) {
    // Must be read before the next line moves `gpu` away.
    const bool on_cpu = gpu->software;
    return create_effect_runtime(std::move(gpu), on_cpu);
}

Result<std::shared_ptr<EffectRuntime>, EffectError> create_effect_runtime(SharedGpu gpu, bool on_cpu) {
    auto runtime = std::make_shared<EffectRuntime>();
    runtime->on_cpu = on_cpu;
    runtime->gpu = std::move(gpu);
    GpuScope scope(*runtime->gpu);
    runtime->drawing = create_layout(*runtime->gpu, false);
    runtime->computing = create_layout(*runtime->gpu, true);
    // One scope covers both layouts. On a fault the runtime is dropped with whatever was made.
    if (auto fault = scope.close()) return fail(scope_error("효과 공통 자원", *fault));
    return runtime;
}

// The result points into a std::map, whose entries stay in place when others are added. It remains
// valid until forget_shader_kind removes the shader.
Result<const GpuPipeline*, EffectError> effect_pipeline(EffectRuntime& runtime, std::string_view shader,
                                                        std::string_view source, std::string_view entry) {
    const ShaderEntry key{shader, entry};
    if (auto found = runtime.pipelines.find(key); found != runtime.pipelines.end()) return &found->second;

    const WGPUShaderModule module = TRY(ensure_effect_module(runtime, shader, source));
    const std::string name = fill("{}::{}", shader, entry);
    const WGPUColorTarget target{.format = WGPUTextureFormat_RGBA16Float};
    const WGPUFragmentState fragment{
        .module = module, .entryPoint = entry, .targetCount = 1, .targets = &target};
    // Both stages come from the same module, so the text compiled for any shader drawn here must
    // contain `fx_vertex` as well as `entry`.
    const WGPURenderPipelineDescriptor descriptor{.label = name,
                                                  .layout = runtime.drawing.pipeline,
                                                  .vertex = {.module = module, .entryPoint = "fx_vertex"},
                                                  .fragment = &fragment};
    // Opened after the module is finished, so it collects only the faults of this pipeline, and
    // the message names the entry point too.
    GpuScope scope(*runtime.gpu);
    GpuPipeline made{GpuHandle(wgpuDeviceCreateRenderPipeline(runtime.gpu->device, &descriptor)),
                     runtime.drawing.group};
    if (auto fault = scope.close()) return fail(scope_error(name, *fault));
    return &runtime.pipelines.emplace(key, std::move(made)).first->second;
}

// Works like effect_pipeline, but with the computing layout, a map of its own and no vertex stage.
// The returned handle is borrowed from that map.
Result<WGPUComputePipeline, EffectError> compute_pipeline(EffectRuntime& runtime, std::string_view shader,
                                                          std::string_view source, std::string_view entry) {
    const ShaderEntry key{shader, entry};
    auto& known = runtime.compute_pipelines;
    if (auto found = known.find(key); found != known.end()) return found->second.get();

    const WGPUShaderModule module = TRY(ensure_effect_module(runtime, shader, source));
    const std::string name = fill("{}::{}", shader, entry);
    const WGPUComputePipelineDescriptor descriptor{
        .label = name, .layout = runtime.computing.pipeline, .module = module, .entryPoint = entry};
    GpuScope scope(*runtime.gpu);
    GpuHandle made(wgpuDeviceCreateComputePipeline(runtime.gpu->device, &descriptor));
    if (auto fault = scope.close()) return fail(scope_error(name, *fault));
    return known.emplace(key, std::move(made)).first->second.get();
}

// After this, effect_pipeline compiles the text it is given anew. Pointers it returned earlier for
// this shader must no longer be used.
void forget_shader_kind(EffectRuntime& runtime, std::string_view shader) {
    if (auto module = runtime.modules.find(shader); module != runtime.modules.end())
        runtime.modules.erase(module);
    std::erase_if(runtime.pipelines, [&](const auto& pipeline) { return pipeline.first.first == shader; });
}

Result<void, EffectError> submit_effect_commands(GpuCommands& commands) {
    auto submitted = commands.submit("효과 명령 제출");
    if (!submitted) return fail(gpu_effect_error(submitted.error()));
    return {};
}

Result<void, EffectError> check_effect_texture(const EffectTexture& texture, std::string_view label) {
    const auto format = WGPUTextureFormat_RGBA16Float;
    // The first test keeps an empty picture away from check_picture. Both cases give the same
    // message.
    if (texture.picture && check_picture(texture.picture, format)) return {};
    return fail(EffectError::Invalid{fill("{}: 표본 1개인 2D {} 텍스처에 TEXTURE_BINDING 용도가 있어야 한다",
                                          label, texture_format_name(format))});
}

}  // namespace stage
