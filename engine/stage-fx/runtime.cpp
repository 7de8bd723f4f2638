#include "stage-fx/runtime.h"

#include <algorithm>

#include "base/match.h"
#include "base/message.h"
#include "stage-fx/shaders/effect_common.wgsl.h"

namespace stage {
namespace {

// `H` of the shaders.
struct FxHeader {
    int32_t out_origin[2];
    int32_t out_size[2];
    int32_t src[max_pass_inputs][4];
    uint32_t frame[2];
    float time;
    float scale;
};
static_assert(sizeof(FxHeader) == 96);

constexpr size_t first_input = 2, storage = first_input + max_pass_inputs;  // bindings

// The shared numbers with the names that authors of effects know.
const std::string& common_text() {
    static const std::string text = [] {
        std::string numbers(shader_numbers());
        for (size_t at = 0; (at = numbers.find("pcg(", at)) != std::string::npos;)
            numbers.replace(at, 3, "hash");
        return numbers + std::string(shaders::effect_common);
    }();
    return text;
}

WGPUBindGroupLayoutEntry buffer_entry(size_t binding, WGPUBufferBindingType type) {
    WGPUBindGroupLayoutEntry entry{.binding = uint32_t(binding)};
    entry.buffer.type = type;
    return entry;
}

WGPUBindGroupLayoutEntry texture_entry(size_t binding) {
    WGPUBindGroupLayoutEntry entry{.binding = uint32_t(binding)};
    entry.texture.sampleType = WGPUTextureSampleType_UnfilterableFloat;
    entry.texture.viewDimension = WGPUTextureViewDimension_2D;
    return entry;
}

EffectError scope_error(std::string_view context, const GpuFault& fault) {
    return EffectError::Gpu{fill("{} — {}", context, fault.text)};
}

Result<WGPUShaderModule, EffectError> ensure_effect_module(EffectRuntime& runtime, std::string_view shader,
                                                           std::string_view source) {
    if (auto found = runtime.modules.find(shader); found != runtime.modules.end()) return found->second.get();
    const std::string text = std::string(source) + common_text();
    WGPUShaderSource code;
    code.code = text;
    const WGPULabelled descriptor{&code.chain, shader};
    GpuScope scope(*runtime.gpu);
    GpuHandle module(wgpuDeviceCreateShaderModule(runtime.gpu->device, &descriptor));
    if (auto fault = scope.close()) return fail(scope_error(shader, *fault));
    return runtime.modules.emplace(shader, std::move(module)).first->second.get();
}

FxHeader make_header(const PixelRect& target, std::span<const PassImage> inputs,
                     const EffectContext& context) {
    FxHeader header{.out_origin = {target.x, target.y},
                    .out_size = {int32_t(target.width), int32_t(target.height)},
                    .src = {},
                    .frame = {uint32_t(context.frame), uint32_t(context.frame >> 32)},
                    .time = float(context.time),
                    .scale = context.scale};
    for (size_t i = 0; i < inputs.size(); ++i) {
        const PixelRect& rect = inputs[i].rect;
        const int32_t place[] = {rect.x, rect.y, int32_t(rect.width), int32_t(rect.height)};
        std::copy_n(place, 4, header.src[i]);
    }
    return header;
}

// The working textures of one run. What no later pass reads is drawn over by the next one of its size.
struct RunTextures {
    StageGpu& gpu;
    std::vector<StageTexture> images;  // by PassImage::id
    std::vector<size_t> last_use;      // the pass that reads it last; the number of passes for the result
    std::vector<StageTexture> spare;

    Result<StageTexture, GpuResourceError> take(const PixelRect& rect) {
        const auto at = std::ranges::find_if(
            spare, [&](const StageTexture& t) { return t->width == rect.width && t->height == rect.height; });
        if (at == spare.end()) return create_stage_texture(gpu, "stage-fx", rect.width, rect.height);
        StageTexture texture = *at;
        spare.erase(at);
        return texture;
    }

    // After a pass: what it was the last to read.
    void release(const PassContext& run, size_t pass) {
        for (const PassDraw& draw : run.passes[pass].draws)
            for (const PassImage& input : draw.spec.inputs)
                if (input.id >= run.given && last_use[input.id] == pass && images[input.id])
                    spare.push_back(std::move(images[input.id]));
    }
};

// One draw with all that its shader reads.
Result<GpuDraw, EffectError> make_draw(EffectRuntime& runtime, GpuCommands& commands, const PassContext& run,
                                       const PixelRect& target, const PassDraw& draw,
                                       const std::vector<StageTexture>& images) {
    const PassSpec& spec = draw.spec;
    const GpuPipeline* pipeline = TRY(effect_pipeline(runtime, spec.shader, spec.source, spec.entry));
    const FxHeader header = make_header(target, spec.inputs, run.context);
    std::vector<std::byte> params = spec.params;
    params.resize(std::max<size_t>(16, (params.size() + 15) / 16 * 16));
    const auto weights = std::as_bytes(std::span(spec.weights));

    const auto bind = [&]() -> Result<GpuHandle<WGPUBindGroup>, GpuResourceError> {
        std::vector<GpuBinding> bindings = {TRY(commands.parameters(bytes_of(header))),
                                            TRY(commands.parameters(params))};
        // Shaders don't read the places that have no input of their own.
        for (size_t i = 0; i < max_pass_inputs; ++i)
            bindings.push_back(images[spec.inputs[i < spec.inputs.size() ? i : 0].id]);
        bindings.push_back(weights.empty() ? bindings[1] : TRY(commands.parameters(weights)));
        return create_bind_group(commands, runtime.layout, bindings);
    };
    auto bindings = bind();
    if (!bindings) return fail(gpu_effect_error(bindings.error()));
    const auto x = uint32_t(draw.area.x - target.x), y = uint32_t(draw.area.y - target.y);
    return GpuDraw{pipeline, *std::move(bindings), {x, y, draw.area.width, draw.area.height}};
}

std::vector<size_t> find_last_uses(const PassContext& run, const PassImage& result) {
    std::vector<size_t> last(run.given + run.passes.size(), 0);
    std::vector<bool> needed(last.size());
    needed[result.id] = true;
    last[result.id] = run.passes.size();
    for (size_t i = run.passes.size(); i-- > 0;) {
        if (!needed[run.given + i]) continue;
        for (const PassDraw& draw : run.passes[i].draws)
            for (const PassImage& input : draw.spec.inputs) {
                if (!needed[input.id]) last[input.id] = i;
                needed[input.id] = true;
            }
    }
    // 0 stays for the pictures that nothing needs: no pass reads a picture that comes after it.
    return last;
}

}  // namespace

EffectError gpu_effect_error(const GpuResourceError& error) {
    return match(
        error.what, [](const GpuError& e) { return EffectError::Gpu{fmt_gpu_error(e)}; },
        [](const auto& e) { return EffectError::Gpu{e.message}; });
}

Result<std::shared_ptr<EffectRuntime>, EffectError> create_effect_runtime(SharedGpu gpu) {
    auto runtime = std::make_shared<EffectRuntime>();
    runtime->gpu = std::move(gpu);
    const WGPUDevice device = runtime->gpu->device;

    std::vector entries = {buffer_entry(0, WGPUBufferBindingType_Uniform),
                           buffer_entry(1, WGPUBufferBindingType_Uniform)};
    for (size_t i = 0; i < max_pass_inputs; ++i) entries.push_back(texture_entry(first_input + i));
    entries.push_back(buffer_entry(storage, WGPUBufferBindingType_ReadOnlyStorage));

    GpuScope scope(*runtime->gpu);
    const WGPUBindGroupLayoutDescriptor layout{
        .label = "stage-fx", .entryCount = entries.size(), .entries = entries.data()};
    runtime->layout = GpuHandle(wgpuDeviceCreateBindGroupLayout(device, &layout));
    const WGPUBindGroupLayout groups[] = {runtime->layout};
    const WGPUPipelineLayoutDescriptor pipelines{
        .label = "stage-fx", .bindGroupLayoutCount = 1, .bindGroupLayouts = groups};
    runtime->pipeline_layout = GpuHandle(wgpuDeviceCreatePipelineLayout(device, &pipelines));
    if (auto fault = scope.close()) return fail(scope_error("효과 공통 자원", *fault));
    return runtime;
}

Result<const GpuPipeline*, EffectError> effect_pipeline(EffectRuntime& runtime, std::string_view shader,
                                                        std::string_view source, std::string_view entry) {
    const std::pair key{std::string(shader), std::string(entry)};
    if (auto found = runtime.pipelines.find(key); found != runtime.pipelines.end()) return &found->second;

    const WGPUShaderModule module = TRY(ensure_effect_module(runtime, shader, source));
    const std::string name = fill("{}::{}", shader, entry);
    const WGPUColorTarget target{.format = WGPUTextureFormat_RGBA16Float};
    const WGPUFragmentState fragment{
        .module = module, .entryPoint = entry, .targetCount = 1, .targets = &target};
    const WGPURenderPipelineDescriptor descriptor{.label = name,
                                                  .layout = runtime.pipeline_layout,
                                                  .vertex = {.module = module, .entryPoint = "fx_vertex"},
                                                  .fragment = &fragment};
    GpuScope scope(*runtime.gpu);
    GpuPipeline made{GpuHandle(wgpuDeviceCreateRenderPipeline(runtime.gpu->device, &descriptor)),
                     runtime.layout};
    if (auto fault = scope.close()) return fail(scope_error(name, *fault));
    return &runtime.pipelines.emplace(key, std::move(made)).first->second;
}

void forget_shader_kind(EffectRuntime& runtime, std::string_view shader) {
    if (auto module = runtime.modules.find(shader); module != runtime.modules.end())
        runtime.modules.erase(module);
    std::erase_if(runtime.pipelines, [&](const auto& pipeline) { return pipeline.first.first == shader; });
}

Result<EffectTexture, EffectError> draw_passes(EffectRuntime& runtime, GpuCommands& commands,
                                               const PassContext& run, std::span<const EffectTexture> given,
                                               const PassImage& result) {
    RunTextures textures{*runtime.gpu, {}, find_last_uses(run, result), {}};
    for (const EffectTexture& texture : given) textures.images.push_back(texture.texture);
    textures.images.resize(textures.last_use.size());

    for (size_t i = 0; i < run.passes.size(); ++i) {
        const RecordedPass& pass = run.passes[i];
        const size_t id = run.given + i;
        if (textures.last_use[id] == 0) continue;
        std::vector<GpuDraw> draws;
        for (const PassDraw& draw : pass.draws)
            draws.push_back(TRY(make_draw(runtime, commands, run, pass.target, draw, textures.images)));
        auto target = textures.take(pass.target);
        if (!target) return fail(gpu_effect_error(target.error()));
        record_pass(commands, *target, {}, draws);
        textures.images[id] = *std::move(target);
        textures.release(run, i);
    }
    return EffectTexture{textures.images[result.id], result.rect.x, result.rect.y};
}

Result<void, EffectError> check_effect_texture(const EffectTexture& texture, std::string_view label) {
    const auto format = WGPUTextureFormat_RGBA16Float;
    if (texture.texture && check_texture_format_usage(*texture.texture, format)) return {};
    return fail(EffectError::Invalid{fill("{}: 표본 1개인 2D {} 텍스처에 TEXTURE_BINDING 용도가 있어야 한다",
                                          label, texture_format_name(format))});
}

}  // namespace stage
