// Recorded passes on their way to the GPU.
#include <algorithm>

#include "stage-fx/runtime.h"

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

// For each picture the pass that reads it last: none (0) when nothing needs it, the number of passes for the
// result. No pass reads a picture that comes after it, so 0 can't be meant otherwise.
std::vector<size_t> find_last_uses(const PassContext& run, const PassImage& result) {
    std::vector<size_t> last(run.given + run.passes.size(), 0);
    last[result.id] = run.passes.size();
    for (size_t i = run.passes.size(); i-- > 0;) {
        if (last[run.given + i] == 0) continue;
        for (const PassDraw& draw : run.passes[i].draws)
            for (const PassImage& input : draw.spec.inputs) last[input.id] = std::max(last[input.id], i);
    }
    return last;
}

// Draws the passes of one run one after another. A picture that no later pass reads is drawn over by the next
// of its size.
struct PassRunner {
    EffectRuntime& runtime;
    GpuCommands& commands;
    const PassContext& run;
    std::vector<StageTexture> images;  // by PassImage::id
    std::vector<size_t> last_use;
    std::vector<StageTexture> spare = {};

    Result<StageTexture, EffectError> take_texture(const PixelRect& rect) {
        const auto at = std::ranges::find_if(
            spare, [&](const StageTexture& t) { return t->width == rect.width && t->height == rect.height; });
        if (at != spare.end()) {
            StageTexture texture = *at;
            spare.erase(at);
            return texture;
        }
        auto made = create_stage_texture(*runtime.gpu, "효과 텍스처", rect.width, rect.height,
                                         WGPUTextureFormat_RGBA16Float, WGPUTextureUsage_StorageBinding);
        if (!made) return fail(gpu_effect_error(made.error()));
        return *std::move(made);
    }

    void release_inputs(size_t pass) {
        for (const PassDraw& draw : run.passes[pass].draws)
            for (const PassImage& input : draw.spec.inputs)
                if (input.id >= run.given && last_use[input.id] == pass && images[input.id])
                    spare.push_back(std::move(images[input.id]));
    }

    // All that a shader reads, and `target` for one that computes.
    Result<GpuHandle<WGPUBindGroup>, GpuResourceError> bind(const PixelRect& rect, const PassSpec& spec,
                                                            const StageTexture& target) {
        const FxHeader header = make_header(rect, spec.inputs, run.context);
        std::vector<std::byte> params = spec.params;
        params.resize(std::max<size_t>(16, (params.size() + 15) / 16 * 16));
        std::vector<GpuBinding> bindings = {TRY(commands.parameters(bytes_of(header))),
                                            TRY(commands.parameters(params))};
        // Shaders don't read the places that have no input of their own.
        for (size_t i = 0; i < max_pass_inputs; ++i)
            bindings.push_back(images[spec.inputs[i < spec.inputs.size() ? i : 0].id]);
        const auto weights = std::as_bytes(std::span(spec.weights));
        bindings.push_back(weights.empty() ? bindings[1] : TRY(commands.parameters(weights)));
        if (target) bindings.push_back(target);
        return create_bind_group(commands, (target ? runtime.computing : runtime.drawing).group, bindings);
    }

    Result<void, EffectError> draw(const RecordedPass& pass, const StageTexture& target) {
        std::vector<GpuDraw> draws;
        for (const auto& [spec, area] : pass.draws) {
            const GpuPipeline* pipeline = TRY(effect_pipeline(runtime, spec.shader, spec.source, spec.entry));
            auto bindings = bind(pass.target, spec, nullptr);
            if (!bindings) return fail(gpu_effect_error(bindings.error()));
            draws.push_back({pipeline,
                             *std::move(bindings),
                             {uint32_t(area.x - pass.target.x), uint32_t(area.y - pass.target.y), area.width,
                              area.height}});
        }
        record_pass(commands, target, {}, draws);
        return {};
    }

    Result<void, EffectError> compute(const RecordedPass& pass, const StageTexture& target) {
        const PassSpec& spec = pass.draws.front().spec;
        const WGPUComputePipeline pipeline =
            TRY(compute_pipeline(runtime, spec.shader, spec.source, spec.entry));
        const auto bindings = bind(pass.target, spec, target);
        if (!bindings) return fail(gpu_effect_error(bindings.error()));
        GpuHandle encoder(wgpuCommandEncoderBeginComputePass(commands.encoder, nullptr));
        wgpuComputePassEncoderSetPipeline(encoder, pipeline);
        wgpuComputePassEncoderSetBindGroup(encoder, 0, *bindings, 0, nullptr);
        wgpuComputePassEncoderDispatchWorkgroups(encoder, pass.groups_x, pass.groups_y, 1);
        wgpuComputePassEncoderEnd(encoder);
        return {};
    }
};

}  // namespace

Result<EffectTexture, EffectError> draw_passes(EffectRuntime& runtime, GpuCommands& commands,
                                               const PassContext& run, std::span<const EffectTexture> given,
                                               const PassImage& result) {
    PassRunner runner{runtime, commands, run, {}, find_last_uses(run, result)};
    for (const EffectTexture& texture : given) runner.images.push_back(texture.texture);
    runner.images.resize(runner.last_use.size());
    for (size_t i = 0; i < run.passes.size(); ++i) {
        const RecordedPass& pass = run.passes[i];
        const size_t id = run.given + i;
        if (runner.last_use[id] == 0) continue;
        StageTexture target = TRY(runner.take_texture(pass.target));
        TRY(pass.groups_x > 0 ? runner.compute(pass, target) : runner.draw(pass, target));
        runner.images[id] = std::move(target);
        runner.release_inputs(i);
    }
    return EffectTexture{runner.images[result.id], result.rect.x, result.rect.y};
}

}  // namespace stage
