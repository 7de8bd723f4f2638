// link: stage-fx
// What wide effects on a small layer in a large frame touch, beside a copy of as many pixels. Then every
// effect with its first preset on a picture of 1920 x 1080, beside a copy of it: a blur of any size should
// cost no more than some ten copies.
#include "best_time.h"
#include "stage-fx/blur.h"
#include "stage-fx/run.h"

using namespace stage;

namespace {

constexpr uint32_t width = 1920, height = 1080;

template <class Work>
double measure(EffectRuntime& runtime, Work&& work) {
    double best = 1e9;
    for (int i = 0; i < 5; ++i)
        keep_best(best, [&] {
            const Result<EffectTexture, EffectError> drawn = work();
            if (!drawn) std::puts(fmt_effect_error(drawn.error()).c_str()), std::abort();
            gpu_finish(*runtime.gpu, std::chrono::seconds(30));
        });
    return best;
}

double measure_effect(EffectRuntime& runtime, const EffectTexture& input, std::string_view kind,
                      const EffectSettings& settings) {
    PropMap props;
    for (const auto& [name, value] : settings) props[name] = value;
    const EffectInputs inputs{.backdrop = input};
    const EffectContext context{.time = 0.2, .region = PixelRect{0, 0, width, height}};
    return measure(runtime, [&] {
        return run_effect_plan(runtime, input, {"bench", std::string(kind), props}, inputs, context);
    });
}

double measure_copy(EffectRuntime& runtime, const EffectTexture& input, const PixelRect& target) {
    return measure(runtime, [&]() -> Result<EffectTexture, EffectError> {
        PassContext run{.context = {}, .node = {}};
        const PassImage copy =
            TRY(record_ops_pass(run, target, "pad", {{0, input.rect()}}, {.a = {}, .b = {}}));
        GpuCommands commands(*runtime.gpu);
        const EffectTexture drawn = TRY(draw_passes(runtime, commands, run, {&input, 1}, copy));
        TRY(submit_effect_commands(commands));
        return drawn;
    });
}

// The passes of an effect and the pixels that they draw.
struct Effort {
    size_t passes = 0;
    uint64_t pixels = 0;
};
Effort count_effort(EffectRuntime& runtime, const EffectTexture& input, std::string_view kind,
                    const EffectSettings& settings) {
    PropMap props;
    for (const auto& [name, value] : settings) props[name] = value;
    const EffectContext context{.region = PixelRect{0, 0, width, height}};
    const auto effect = plan_effect(runtime, input, {"bench", std::string(kind), props}, context);
    PassContext run{.context = context, .node = {}};
    if (!effect || !effect->builtin->record(run, {0, input.rect()}, effect->params, effect->plan)) return {};
    Effort effort{.passes = run.passes.size()};
    for (const RecordedPass& pass : run.passes)
        effort.pixels += uint64_t(pass.target.width) * pass.target.height;
    return effort;
}

void bench_small_layer(EffectRuntime& runtime) {
    const auto texture = create_stage_texture(*runtime.gpu, "bench", 320, 200);
    if (!texture) return;
    const EffectTexture layer{*texture, 800, 400};
    std::printf("320 x 200 in 1920 x 1080: passes, pixels (of the layer's), time, time of a copy of them\n");
    const std::pair<std::string_view, EffectSettings> cases[] = {
        {"gaussian_blur", {{"blurriness", 200.0}}},
        {"glow", {{"glow_radius", 60.0}}},
        {"drop_shadow", {{"distance", 20.0}, {"softness", 40.0}}},
        {"drop_shadow", {{"distance", 20.0}, {"softness", 40.0}, {"spread", 6.0}}},
    };
    for (const auto& [kind, settings] : cases) {
        const Effort effort = count_effort(runtime, layer, kind, settings);
        const PixelRect as_many = {0, 0, 1000, uint32_t(effort.pixels / 1000)};
        std::printf("%-16.*s %3zu %9lu (%4.1f) %8.1f ms %8.1f ms\n", int(kind.size()), kind.data(),
                    effort.passes, effort.pixels, double(effort.pixels) / (320 * 200),
                    measure_effect(runtime, layer, kind, settings), measure_copy(runtime, layer, as_many));
    }
}

}  // namespace

int main() {
    const auto gpu = create_stage_gpu();
    if (!gpu) return std::puts(fmt_gpu_error(gpu.error()).c_str()), 1;
    const auto runtime = create_effect_runtime(*gpu);
    const auto texture = create_stage_texture(**gpu, "bench", width, height);
    if (!runtime || !texture) return std::puts("the device has no memory"), 1;
    const EffectTexture input{*texture, 0, 0};

    bench_small_layer(**runtime);
    std::printf("%-20s %8.1f ms\n", "copy", measure_copy(**runtime, input, input.rect()));
    for (double size : {3, 12, 24, 48, 300})
        std::printf("%-16s %3.0f %8.1f ms\n", "gaussian_blur", size,
                    measure_effect(**runtime, input, "gaussian_blur", {{"blurriness", size}}));
    for (const EffectDef& effect : catalogue_effect_defs())
        if (find_builtin_effect(effect.kind))
            std::printf("%-20.*s %8.1f ms\n", int(effect.kind.size()), effect.kind.data(),
                        measure_effect(**runtime, input, effect.kind, effect.presets.front().settings));
}
