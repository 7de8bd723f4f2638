// Executes recorded passes: on the GPU, or in loops on the processor if there is only a software driver.
#include <algorithm>

#include "base/parallel.h"
#include "stage-fx/runtime.h"
#include "stage-gpu/pool.h"

namespace stage {
namespace {

// Matches `H` in the shaders.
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

// For each picture, finds the last pass that reads it: 0 if nothing needs it, the number of passes for the
// result. The first pass can't read a picture made by a pass, so 0 is free for this.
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

template <class T>
Result<T, EffectError> check(Result<T, GpuResourceError> result) {
    if (!result) return fail(gpu_effect_error(result.error()));
    return *std::move(result);
}

// ---- On the processor

bool has_loops(const RecordedPass& pass) {
    return std::ranges::all_of(pass.draws, [](const PassDraw& draw) { return draw.spec.loop != nullptr; });
}

Result<LoopPass, EffectError> prepare_loop(StageGpu& gpu, std::span<const Picture> images,
                                           const PixelRect& target, const PassSpec& spec) {
    LoopPass loop{.target = target, .params = spec.params.data(), .weights = spec.weights.data()};
    for (size_t i = 0; i < spec.inputs.size(); ++i) {
        // The picture keeps these alive as long as needed.
        const PixelBytes texels = TRY(check(images[spec.inputs[i].id].pixels(gpu)));
        loop.inputs[i] = {reinterpret_cast<const uint16_t*>(texels.get()), spec.inputs[i].rect};
    }
    return loop;
}

Result<Picture, EffectError> run_loops(StageGpu& gpu, const RecordedPass& pass,
                                       std::span<const Picture> images) {
    const PixelRect& target = pass.target;
    const size_t row = size_t(target.width) * 4;
    std::vector<LoopPass> loops;
    for (const PassDraw& draw : pass.draws)
        loops.push_back(TRY(prepare_loop(gpu, images, target, draw.spec)));
    const std::shared_ptr<uint8_t> memory = create_pixel_memory(gpu, row * target.height * sizeof(uint16_t));
    const auto draw_rows = [&](size_t y, size_t count) {
        auto* to = reinterpret_cast<uint16_t*>(memory.get()) + y * row;
        // A single draw covers everything, so only several need a clean start.
        if (loops.size() != 1) std::fill_n(to, count * row, 0);
        for (size_t i = 0; i < loops.size(); ++i)
            (pass_loops().*pass.draws[i].spec.loop)(loops[i], int64_t(target.y + y), uint32_t(count), to);
    };
    // Gives each thread enough texels to be worth it, but at most as many rows at a time as fit its caches.
    const size_t grain = std::max<size_t>(16, (1 << 14) / target.width), band = 64;
    parallel_ranges(target.height, grain, [&](size_t begin, size_t end) {
        for (size_t y = begin; y < end; y += band) draw_rows(y, std::min(band, end - y));
    });
    return Picture(memory, target.width, target.height, images[0].representation());
}

// A run that waits until somebody needs its picture, and is then drawn on that thread. This way a film's
// frames are drawn side by side.
struct LateRun {
    SharedGpu gpu;
    PassContext run;
    std::vector<Picture> images;  // the run's inputs
    std::vector<size_t> last_use;
    uint32_t result;

    // Only memory can run out here, as everything that needs the GPU has been read already.
    PixelBytes draw() const {
        std::vector<Picture> drawn = images;
        drawn.resize(last_use.size());
        for (size_t i = 0; i < run.passes.size(); ++i) {
            if (last_use[run.given + i] == 0) continue;
            drawn[run.given + i] = *run_loops(*gpu, run.passes[i], drawn);
            for (const PassDraw& draw : run.passes[i].draws)
                for (const PassImage& input : draw.spec.inputs)
                    if (input.id >= run.given && last_use[input.id] == i) drawn[input.id] = {};
        }
        return drawn[result].pixels_here();
    }
};

bool can_wait(const EffectRuntime& runtime, const PassContext& run, std::span<const size_t> last_use) {
    for (size_t i = 0; i < run.passes.size(); ++i)
        if (last_use[run.given + i] > 0 && !has_loops(run.passes[i])) return false;
    return runtime.on_cpu && run.context.may_wait;
}

// How many texels the run holds at once while it is drawn: a picture and the one that it is made from. That
// can be far more than the result, which may be a small part of a wide circle.
uint64_t count_texels(const PassContext& run, std::span<const size_t> last_use) {
    uint64_t most = 0, before = 0;
    for (size_t i = 0; i < run.passes.size(); ++i) {
        if (last_use[run.given + i] == 0) continue;
        const PixelRect& target = run.passes[i].target;
        const uint64_t texels = uint64_t(target.width) * target.height;
        most = std::max(most, before + texels);
        before = texels;
    }
    return most;
}

// This memory counts as used even while the run is waiting, so that not too many of them pile up.
std::shared_ptr<void> count_as_used(const StageGpu& gpu, uint64_t bytes) {
    gpu.pool->pixels_in_use += bytes;
    return {gpu.pool.get(), [pool = gpu.pool, bytes](void*) { pool->pixels_in_use -= bytes; }};
}

Result<Picture, EffectError> draw_later(const EffectRuntime& runtime, const PassContext& run,
                                        std::span<const EffectTexture> given, std::vector<size_t> last_use,
                                        const PassImage& result) {
    StageGpu& gpu = *runtime.gpu;
    std::vector<Picture> images;
    for (const EffectTexture& texture : given) {
        if (!texture.picture.waits()) TRY(check(texture.picture.pixels(gpu)));
        images.push_back(texture.picture);
    }
    const PixelRepresentation working = images[0].representation();
    const auto used = count_as_used(gpu, count_texels(run, last_use) * bytes_per_pixel(working));
    const auto late =
        std::make_shared<const LateRun>(runtime.gpu, run, std::move(images), std::move(last_use), result.id);
    return Picture(PictureMaker([late, used] { return late->draw(); }), result.rect.width, result.rect.height,
                   working);
}

// ---- On the GPU

// Draws the passes of a run one after another. A texture that no later pass reads is reused for the next one
// of the same size.
struct PassRunner {
    EffectRuntime& runtime;
    const PassContext& run;
    const PixelRepresentation working;
    std::vector<Picture> images;  // indexed by PassImage::id
    std::vector<size_t> last_use;
    std::vector<StageTexture> spare = {};
    std::optional<GpuCommands> commands = {};  // not submitted yet

    Result<StageTexture, EffectError> take_texture(const PixelRect& rect) {
        const auto at = std::ranges::find_if(
            spare, [&](const StageTexture& t) { return t->width == rect.width && t->height == rect.height; });
        if (at != spare.end()) {
            StageTexture texture = *at;
            spare.erase(at);
            return texture;
        }
        return check(create_stage_texture(*runtime.gpu, "효과 텍스처", rect.width, rect.height,
                                          WGPUTextureFormat_RGBA16Float, WGPUTextureUsage_StorageBinding));
    }

    void release_inputs(size_t pass) {
        for (const PassDraw& draw : run.passes[pass].draws)
            for (const PassImage& input : draw.spec.inputs) {
                if (input.id < run.given || last_use[input.id] != pass || !images[input.id]) continue;
                const Picture image = std::exchange(images[input.id], {});
                if (!image.pixels_here()) spare.push_back(image.texture_here());
            }
    }

    // Binds everything that a shader reads, and `target` for a compute shader.
    Result<GpuHandle<WGPUBindGroup>, GpuResourceError> bind(const PixelRect& rect, const PassSpec& spec,
                                                            const StageTexture& target) {
        const FxHeader header = make_header(rect, spec.inputs, run.context);
        std::vector<std::byte> params = spec.params;
        params.resize(std::max<size_t>(16, (params.size() + 15) / 16 * 16));
        std::vector<GpuBinding> bindings;
        bindings.push_back(TRY(commands->parameters(bytes_of(header))));
        bindings.push_back(TRY(commands->parameters(params)));
        // Shaders don't read places without an input, but each needs a binding.
        for (size_t i = 0; i < max_pass_inputs; ++i)
            bindings.push_back(
                TRY(images[spec.inputs[i < spec.inputs.size() ? i : 0].id].texture(*runtime.gpu)));
        const auto weights = std::as_bytes(std::span(spec.weights));
        bindings.push_back(weights.empty() ? bindings[1] : TRY(commands->parameters(weights)));
        if (target) bindings.push_back(target);
        return create_bind_group(*commands, (target ? runtime.computing : runtime.drawing).group, bindings);
    }

    Result<void, EffectError> draw(const RecordedPass& pass, const StageTexture& target) {
        std::vector<GpuDraw> draws;
        for (const auto& [spec, area] : pass.draws) {
            const GpuPipeline* pipeline = TRY(effect_pipeline(runtime, spec.shader, spec.source, spec.entry));
            draws.push_back({pipeline,
                             TRY(check(bind(pass.target, spec, nullptr))),
                             {uint32_t(area.x - pass.target.x), uint32_t(area.y - pass.target.y), area.width,
                              area.height}});
        }
        record_pass(*commands, target, {}, draws);
        return {};
    }

    Result<void, EffectError> compute(const RecordedPass& pass, const StageTexture& target) {
        const PassSpec& spec = pass.draws.front().spec;
        const WGPUComputePipeline pipeline =
            TRY(compute_pipeline(runtime, spec.shader, spec.source, spec.entry));
        const auto bindings = TRY(check(bind(pass.target, spec, target)));
        GpuHandle encoder(wgpuCommandEncoderBeginComputePass(commands->encoder, nullptr));
        wgpuComputePassEncoderSetPipeline(encoder, pipeline);
        wgpuComputePassEncoderSetBindGroup(encoder, 0, bindings, 0, nullptr);
        wgpuComputePassEncoderDispatchWorkgroups(encoder, pass.groups_x, pass.groups_y, 1);
        wgpuComputePassEncoderEnd(encoder);
        return {};
    }

    Result<Picture, EffectError> run_shaders(const RecordedPass& pass) {
        if (!commands) commands.emplace(*runtime.gpu);
        const StageTexture target = TRY(take_texture(pass.target));
        TRY(pass.groups_x > 0 ? compute(pass, target) : draw(pass, target));
        return Picture(target, working);
    }

    Result<void, EffectError> submit() {
        if (commands) TRY(submit_effect_commands(*commands));
        commands.reset();
        return {};
    }
};

}  // namespace

Result<EffectTexture, EffectError> draw_passes(EffectRuntime& runtime, const PassContext& run,
                                               std::span<const EffectTexture> given,
                                               const PassImage& result) {
    std::vector<size_t> last_use = find_last_uses(run, result);
    if (result.id >= run.given && can_wait(runtime, run, last_use))
        return EffectTexture{TRY(draw_later(runtime, run, given, std::move(last_use), result)), result.rect.x,
                             result.rect.y};
    PassRunner runner{runtime, run, given[0].picture.representation(), {}, std::move(last_use)};
    for (const EffectTexture& texture : given) runner.images.push_back(texture.picture);
    runner.images.resize(runner.last_use.size());
    for (size_t i = 0; i < run.passes.size(); ++i) {
        const RecordedPass& pass = run.passes[i];
        if (runner.last_use[run.given + i] == 0) continue;
        const bool on_cpu = runtime.on_cpu && has_loops(pass);
        if (on_cpu) TRY(runner.submit());
        runner.images[run.given + i] =
            TRY(on_cpu ? run_loops(*runtime.gpu, pass, runner.images) : runner.run_shaders(pass));
        runner.release_inputs(i);
    }
    TRY(runner.submit());
    return EffectTexture{runner.images[result.id], result.rect.x, result.rect.y};
}

}  // namespace stage
