// link: stage-engine
// Measures how many pixels wide effects on a small layer touch in a large frame, compared with copying as
// many. Then runs every effect with its first preset on a picture of 1920 x 1080: a blur of any size should
// cost at most about ten copies. Finally draws a film with shadows, glows and blurs. Everything is drawn by
// loops and by shaders if the device has both. With arguments, only these effects are run.
#include <cmath>

#include "best_time.h"
#include "soft_film.h"
#include "stage-engine/prepared.h"
#include "stage-engine/render/state.h"
#include "stage-fx/run.h"
#include "stage-fx/shared/blur.h"

using namespace stage;

namespace {

constexpr uint32_t width = 1920, height = 1080;
constexpr PixelRepresentation working = PixelRepresentation::LinearPremul16F;

// Soft stripes in all colours, with transparency between them.
Picture stripes(uint32_t width, uint32_t height) {
    auto texels = std::make_shared<std::vector<_Float16>>(size_t(width) * height * 4);
    for (size_t i = 0; i < texels->size(); ++i) {
        // Alpha follows the column, i / 4 % width, in waves of about 251 texels: it is 0.5 in
        // column 0, 1 where the sine is at least 0.5, and 0 where it is at most -0.5. The colours
        // are multiplied by alpha, as the premultiplied format requires, so none of them exceeds
        // it.
        const float alpha = std::clamp(std::sin(float(i / 4 % width) / 40) + 0.5f, 0.f, 1.f);
        (*texels)[i] = _Float16(i % 4 == 3 ? alpha : alpha * float(i * (i % 4 + 1) % 997) / 997);
    }
    // The vector's shared pointer goes along with the address of its bytes, since the address
    // alone wouldn't keep the texels alive.
    return {PixelBytes(texels, reinterpret_cast<uint8_t*>(texels->data())), width, height, working};
}

// Hands five runs of the work to keep_best, beginning with 1e9 so that the first real time is
// lower. A failed run aborts the program, so no time is printed for work that wasn't done.
template <class Work>
double measure(EffectRuntime& runtime, Work&& work) {
    double best = 1e9;
    for (int i = 0; i < 5; ++i)
        keep_best(best, [&] {
            const Result<EffectTexture, EffectError> drawn = work();
            if (!drawn) std::puts(fmt_effect_error(drawn.error()).c_str()), std::abort();
            // Waits inside the timed part, because the device works on its own after the passes
            // are submitted. Without this, only the submission would be timed.
            gpu_finish(*runtime.gpu, std::chrono::seconds(30));
        });
    return best;
}

double measure_effect(EffectRuntime& runtime, const EffectTexture& input, std::string_view kind,
                      const EffectSettings& settings) {
    PropMap props;
    for (const auto& [name, value] : settings) props[name] = value;
    // The region below is the whole frame and not the input's rectangle, so that an effect on a
    // small layer has room to spread.
    const EffectInputs inputs{.backdrop = input};
    const EffectContext context{.time = 0.2, .region = PixelRect{0, 0, width, height}};
    return measure(runtime, [&] {
        return run_effect_plan(runtime, input, {"bench", std::string(kind), props}, inputs, context);
    });
}

double measure_copy(EffectRuntime& runtime, const EffectTexture& input, const PixelRect& target) {
    return measure(runtime, [&]() -> Result<EffectTexture, EffectError> {
        // Each run needs a new context, since the recorded passes collect in it.
        PassContext run{.context = {}, .node = {}};
        // Moves it by one texel, since otherwise nothing would have to be copied.
        const PixelRect moved = {target.x + 1, target.y, target.width, target.height};
        const PassImage copy = TRY(pad_region(run, {0, input.rect()}, moved, EdgeRule::Mirror));
        return draw_passes(runtime, run, {&input, 1}, copy);
    });
}

// Prints how long something takes with loops, and with shaders only.
template <class Measure>
void print_both(EffectRuntime& runtime, const std::string& name, Measure&& measure) {
    // The first measurement uses the runtime as it is, the second one has on_cpu turned off. If it
    // was off already, both columns show shaders.
    const double fast = measure();
    const bool on_cpu = std::exchange(runtime.on_cpu, false);
    // The second measurement happens while the arguments are evaluated, so the flag must be
    // changed before this line and restored after it. Later measurements share the same runtime.
    std::printf("%-28s %8.1f ms %8.1f ms\n", name.c_str(), fast, measure());
    runtime.on_cpu = on_cpu;
}

// Counts the passes of an effect and the pixels that they draw.
struct Effort {
    size_t passes = 0;
    uint64_t pixels = 0;
};
// Plans and records the effect as a real run would, but draws nothing, and adds up the areas of
// the recorded targets. If planning or recording fails, the result is zero passes and zero pixels.
Effort count_effort(EffectRuntime& runtime, const EffectTexture& input, std::string_view kind,
                    const EffectSettings& settings) {
    PropMap props;
    for (const auto& [name, value] : settings) props[name] = value;
    const EffectContext context{.region = PixelRect{0, 0, width, height}};
    const auto effect = plan_effect(runtime, input, {"bench", std::string(kind), props}, context);
    PassContext run{.context = context, .node = {}};
    if (!effect || !effect->builtin->record(run, {0, input.rect()}, effect->params, effect->plan)) return {};
    Effort effort{.passes = run.passes.size()};
    // One side is widened to 64 bits first, so that the product can't overflow 32 bits.
    for (const RecordedPass& pass : run.passes)
        effort.pixels += uint64_t(pass.target.width) * pass.target.height;
    return effort;
}

void bench_small_layer(EffectRuntime& runtime) {
    // The layer covers x from 800 to 1120 and y from 400 to 600, which leaves at least 400 pixels
    // of frame on every side for the effects to spread.
    const EffectTexture layer{stripes(320, 200), 800, 400};
    std::puts("320 x 200 in 1920 x 1080: passes, pixels (of the layer's), loops, shaders; copy of as many");
    const std::pair<std::string_view, EffectSettings> cases[] = {
        {"gaussian_blur", {{"blurriness", 200.0}}},
        {"glow", {{"glow_radius", 60.0}}},
        {"drop_shadow", {{"distance", 20.0}, {"softness", 40.0}}},
        {"drop_shadow", {{"distance", 20.0}, {"softness", 40.0}, {"spread", 6.0}}},
    };
    for (const auto& [kind, settings] : cases) {
        const Effort effort = count_effort(runtime, layer, kind, settings);
        // A rectangle 1000 wide with as many pixels, less a remainder below 1000: 2,345,678 pixels
        // become 1000 x 2345.
        const PixelRect as_many = {0, 0, 1000, uint32_t(effort.pixels / 1000)};
        // The layer has 64,000 pixels, so 150,000 drawn ones give 2.34, which is printed as 2.3.
        const double share = double(effort.pixels) / (320 * 200);
        print_both(runtime, fill("{} {} ({})", kind, effort.passes, std::round(share * 10) / 10),
                   [&] { return measure_effect(runtime, layer, kind, settings); });
        print_both(runtime, "    copy", [&] { return measure_copy(runtime, layer, as_many); });
    }
}

void bench_film(const SharedGpu& gpu) {
    const auto renderer = create_frame_renderer(gpu);
    EngineCaches caches;
    PreparedDocument document =
        prepare_engine_document(check_engine_document(soft_film(), {}).value(), caches).value();
    // This has to be the renderer's own runtime, because print_both switches on_cpu in the runtime
    // it is given, and the frames are drawn with this one.
    EffectRuntime& runtime = **effect_runtime(*renderer);
    print_both(runtime, "a frame of soft shapes", [&] {
        constexpr int frames = 10;
        // Each of the five runs draws frames 0 to 9, and the best total is divided by ten. The
        // empty result only satisfies measure, which expects one from its work.
        return measure(runtime,
                       [&]() -> Result<EffectTexture, EffectError> {
                           for (int n = 0; n < frames; ++n)
                               render_frame_pixels(*renderer, document, n, true).value();
                           return {};
                       }) /
               frames;
    });
}

}  // namespace

int main(int count, char** names) {
    const auto gpu = create_stage_gpu();
    if (!gpu) return std::puts(fmt_gpu_error(gpu.error()).c_str()), 1;
    const auto runtime = create_effect_runtime(*gpu);
    if (!runtime) return std::puts(fmt_effect_error(runtime.error()).c_str()), 1;
    const EffectTexture input{stripes(width, height), 0, 0};

    // Without arguments both ends are the same, so the list is empty and everything is run.
    const std::vector<std::string_view> wanted(names + 1, names + count);
    if (wanted.empty()) bench_film(*gpu), bench_small_layer(**runtime);
    std::puts("1920 x 1080: loops, shaders");
    // The copy is measured in any case, since the other times are judged against it.
    print_both(**runtime, "copy", [&] { return measure_copy(**runtime, input, input.rect()); });
    for (double size : {3, 12, 24, 48, 300})
        if (wanted.empty())
            print_both(**runtime, fill("gaussian_blur {}", size), [&] {
                return measure_effect(**runtime, input, "gaussian_blur", {{"blurriness", size}});
            });
    // Effects without a builtin are passed over, even if an argument names them. Those that are
    // left must have at least one preset, because the first is taken without a check.
    for (const EffectDef& effect : catalogue_effect_defs())
        if (find_builtin_effect(effect.kind) &&
            (wanted.empty() || std::ranges::find(wanted, effect.kind) != wanted.end()))
            print_both(**runtime, std::string(effect.kind), [&] {
                return measure_effect(**runtime, input, effect.kind, effect.presets.front().settings);
            });
}
