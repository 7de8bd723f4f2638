/*
 * Checks the settings of the optical effects, then draws them over a finished frame. apply_optics
 * refuses or clamps values and leaves early when nothing is on; otherwise the executor gets the
 * plan. finish_on_gpu records the blurred levels for bloom and one final draw that reads them with
 * the source, all in one submission. Both shader texts are completed with shared formulas on first
 * use and then kept.
 */
#include "stage-gpu/passes/optics.h"

#include <algorithm>
#include <cmath>

#include "base/message.h"
#include "stage-gpu/canvas/executor.h"
#include "stage-gpu/finish/finish.h"
#include "stage-gpu/fullscreen.h"
#include "stage-gpu/shaders/bloom.wgsl.h"
#include "stage-gpu/shaders/finish.wgsl.h"

namespace stage {
namespace {

struct BloomParams {
    float size[2], axis[2];
    float threshold, sigma, taps, knee;
};

struct StepRow {
    std::string_view group, name, expression;
};
// Each formula is turned into text by the preprocessor; the variadic parameter lets it contain
// commas.
constexpr StepRow steps[] = {
#define STEP(group, name, ...) {#group, #name, #__VA_ARGS__},
#include "stage-gpu/finish/formulas.inc"
#undef STEP
};

// Inserts the formulas where the shader has markers for them.
std::string with_steps(std::string_view shader) {
    std::string text(shader);
    // Text goes in before the marker, which thereby moves behind it, so steps of one group keep
    // the order of the list. A group without a marker in this shader is skipped.
    for (const StepRow& step : steps) {
        const std::string marker = fill("// steps: {}\n", step.group);
        if (const size_t at = text.find(marker); at != text.npos)
            text.insert(at, fill("let {} = {};\n", step.name, step.expression));
    }
    return text;
}

Result<void, GpuResourceError> check_finite(const OpticsSettings& s) {
    // Runs before clamping, so infinities are refused too and the message quotes the value as
    // given.
    const std::pair<std::string_view, float> values[] = {
        {"빛 번짐 세기", s.bloom},           {"빛 번짐 반경", s.bloom_radius},
        {"빛 번짐 문턱", s.bloom_threshold}, {"렌즈 왜곡", s.lens_distortion},
        {"색 번짐", s.chromatic_aberration}, {"그레인", s.grain},
    };
    for (auto [label, value] : values)
        if (!std::isfinite(value))
            return fail(GpuResourceError::Invalid{fill("{} 값은 유한해야 한다. 입력값은 {}", label, value)});
    return {};
}

Result<StageTexture, GpuResourceError> bloom_pass(GpuCommands& commands, const StageTexture& from,
                                                  uint32_t width, uint32_t height, BloomParams params) {
    static const std::string shader = with_steps(shaders::bloom);
    params.size[0] = float(width);
    params.size[1] = float(height);
    return draw_texture(commands, {"bloom", shader, "bloom", width, height}, bytes_of(params), {from});
}

// Makes four blurred levels, each half the size of the one before.
Result<std::array<StageTexture, 4>, GpuResourceError> build_pyramid(GpuCommands& commands,
                                                                    const StageTexture& frame,
                                                                    float bloom_threshold,
                                                                    const GlowBlur& blur) {
    std::array<StageTexture, 4> levels;
    StageTexture from = frame;
    for (size_t i = 0; i < levels.size(); ++i) {
        // Halves round up, so no side reaches 0: 33 gives 17, 9, 5, 3, and 1 stays 1.
        const uint32_t width = (from->width + 1) / 2, height = (from->height + 1) / 2;
        // The threshold goes to the first pass of the first level alone; all later passes get -1.
        // The knee still comes from the real threshold at each level.
        const float threshold = i == 0 ? bloom_threshold : -1, knee = glow_knee(bloom_threshold);
        const auto pass = [&](float x, float y, float threshold) {
            return bloom_pass(commands, from, width, height,
                              {{}, {x, y}, threshold, blur.sigma, blur.taps, knee});
        };
        // `from` is captured by reference, so each pass reads the result of the one before. The
        // first brings it to the new size, the others work along x and then y.
        from = TRY(pass(0, 0, threshold));
        from = TRY(pass(1, 0, -1));
        from = TRY(pass(0, 1, -1));
        levels[i] = from;
    }
    return levels;
}

}  // namespace

CanvasExecutor::Made finish_on_gpu(const Compositor& compositor, const Picture& picture,
                                   const OpticsPlan& plan) {
    static const std::string shader = with_steps(shaders::finish);
    const OpticsSettings& s = plan.settings;
    GpuCommands commands(*compositor.gpu);
    const StageTexture source = TRY(picture.texture(*compositor.gpu));
    // The final draw takes five textures in any case; without bloom the source fills the four
    // places.
    std::array<StageTexture, 4> levels{source, source, source, source};
    if (s.bloom > 0)
        levels = TRY(build_pyramid(commands, source, s.bloom_threshold, glow_blur(s, plan.final_quality)));
    StageTexture finished = TRY(draw_texture(
        commands, {"optics", shader, "finish", picture.width(), picture.height()},
        bytes_of(finish_params(s, plan.frame)), {source, levels[0], levels[1], levels[2], levels[3]}));
    TRY(commands.submit());
    return Picture(finished, picture.representation());
}

Result<Picture, GpuResourceError> apply_optics(const Compositor& compositor, const Picture& picture,
                                               const OpticsSettings& settings, uint64_t frame,
                                               bool final_quality) {
    TRY(check_working(picture));
    TRY(check_finite(settings));
    const OpticsSettings s = clamp_optics_settings(settings);
    // Compares clamped values. Radius and threshold do not count, as they matter only with bloom.
    if (s.bloom == 0 && s.lens_distortion == 0 && s.chromatic_aberration == 0 && s.grain == 0) return picture;
    return compositor.executor->finish(compositor, picture, {s, frame, final_quality});
}

}  // namespace stage
