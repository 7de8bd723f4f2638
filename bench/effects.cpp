// link: stage-fx
// Every effect with its first preset on a picture of 1920 x 1080, beside a pass that only copies the picture.
// A blur of any size should cost no more than some ten copies.
#include <chrono>
#include <cstdio>

#include "stage-fx/run.h"

using namespace stage;

namespace {

constexpr uint32_t width = 1920, height = 1080;

// The best of some runs, in milliseconds: other work on the machine only ever adds time.
double measure(EffectRuntime& runtime, const EffectTexture& input, std::string_view kind,
               const EffectSettings& settings) {
    PropMap props;
    for (const auto& [name, value] : settings) props[name] = value;
    const EffectInputs inputs{.backdrop = input};
    const EffectContext context{.time = 0.2, .region = input.rect()};
    double best = 1e9;
    for (int i = 0; i < 5; ++i) {
        const auto start = std::chrono::steady_clock::now();
        const auto drawn =
            run_effect_plan(runtime, input, {"bench", std::string(kind), props}, inputs, context);
        if (!drawn) return std::puts(fmt_effect_error(drawn.error()).c_str()), 0;
        gpu_finish(*runtime.gpu, std::chrono::seconds(30));
        const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
        best = std::min(best, time.count());
    }
    return best;
}

}  // namespace

int main() {
    const auto gpu = create_stage_gpu();
    if (!gpu) return std::puts(fmt_gpu_error(gpu.error()).c_str()), 1;
    const auto runtime = create_effect_runtime(*gpu);
    const auto texture = create_stage_texture(**gpu, "bench", width, height);
    if (!runtime || !texture) return std::puts("the device has no memory"), 1;
    const EffectTexture input{*texture, 0, 0};

    const EffectSettings still = {{"wgsl", "fn effect(p: vec2f) -> vec4f { return src(p); }"}};
    std::printf("%-20s %8.1f ms\n", "copy", measure(**runtime, input, "material_shader", still));
    for (double size : {3, 12, 24, 48, 300})
        std::printf("%-16s %3.0f %8.1f ms\n", "gaussian_blur", size,
                    measure(**runtime, input, "gaussian_blur", {{"blurriness", size}}));
    for (const EffectDef& effect : catalogue_effect_defs())
        if (find_builtin_effect(effect.kind))
            std::printf("%-20.*s %8.1f ms\n", int(effect.kind.size()), effect.kind.data(),
                        measure(**runtime, input, effect.kind, effect.presets.front().settings));
}
