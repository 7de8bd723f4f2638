/*
 * Finishes a frame by recording up to thirteen passes into one submission. The settings are
 * checked and clamped first, and a picture that needs nothing is returned without any GPU work. If
 * there is bloom, build_pyramid makes four ever smaller blurred levels, and the finishing pass
 * then reads them together with the source. A failure on the way returns before submit, so nothing
 * is queued.
 */
#include "stage-gpu/optics.h"

#include <algorithm>
#include <cmath>

#include "base/message.h"
#include "stage-gpu/fullscreen.h"
#include "stage-gpu/shaders/bloom.wgsl.h"
#include "stage-gpu/shaders/finish.wgsl.h"

namespace stage {
namespace {

// Copied to the GPU byte for byte, so order and size must agree with the shader; `pad` fills the
// block to 32 bytes. Callers leave `size` empty, because bloom_pass sets it.
struct BloomParams {
    float size[2], axis[2];
    float threshold, sigma, taps, pad;
};
struct FinishParams {
    float glow, lens, ca, grain;
    uint32_t frame[2];
    uint32_t seed, pad;
};

// Runs before clamping, since comparisons with NaN are false and clamping can't be relied on to
// remove it.
Result<void, GpuResourceError> check_finite(const OpticsSettings& s) {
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
    params.size[0] = float(width);
    params.size[1] = float(height);
    return draw_texture(commands, {"bloom", shaders::bloom, "bloom", width, height}, bytes_of(params),
                        {from});
}

// Four levels, each half as large as the one before, blurred.
Result<std::array<StageTexture, 4>, GpuResourceError> build_pyramid(GpuCommands& commands,
                                                                    const StageTexture& frame,
                                                                    const OpticsSettings& s,
                                                                    bool final_quality) {
    const float sigma = std::min(2 * s.bloom_radius, 5.5f), taps = final_quality ? 6 : 3;
    std::array<StageTexture, 4> levels;
    StageTexture from = frame;
    for (size_t i = 0; i < levels.size(); ++i) {
        // Rounding up keeps every side at least 1. A 1920×1080 frame gives 960×540, 480×270,
        // 240×135 and 120×68.
        const uint32_t width = (from->width + 1) / 2, height = (from->height + 1) / 2;
        // Only the first pass of the first level gets the threshold; the rest get -1, as they work
        // on light already selected.
        const float threshold = i == 0 ? s.bloom_threshold : -1;
        // Three passes per level: one with no axis that changes the size, then one along x and one
        // along y. Each reads the result of the one before, and the next level starts from the
        // blurred one.
        from = TRY(bloom_pass(commands, from, width, height, {{}, {0, 0}, threshold, sigma, taps, 0}));
        from = TRY(bloom_pass(commands, from, width, height, {{}, {1, 0}, -1, sigma, taps, 0}));
        from = TRY(bloom_pass(commands, from, width, height, {{}, {0, 1}, -1, sigma, taps, 0}));
        levels[i] = from;
    }
    return levels;
}

}  // namespace

Result<Picture, GpuResourceError> apply_optics(StageGpu& gpu, const Picture& picture,
                                               const OpticsSettings& settings, uint64_t frame,
                                               bool final_quality) {
    TRY(check_working(picture));
    TRY(check_finite(settings));
    const OpticsSettings s = clamp_optics_settings(settings);
    if (s.bloom == 0 && s.lens_distortion == 0 && s.chromatic_aberration == 0 && s.grain == 0) return picture;

    GpuCommands commands(gpu);
    const StageTexture source = TRY(picture.texture(gpu));
    // The finishing pass binds four levels in any case, so without bloom the source fills their
    // places and `glow` is 0.
    std::array<StageTexture, 4> levels{source, source, source, source};
    if (s.bloom > 0) levels = TRY(build_pyramid(commands, source, s, final_quality));
    const FinishParams params{s.bloom,
                              s.lens_distortion * 0.38f,
                              s.chromatic_aberration * 0.018f,
                              s.grain,
                              {uint32_t(frame), uint32_t(frame >> 32)},
                              s.seed,
                              0};
    StageTexture finished =
        TRY(draw_texture(commands, {"optics", shaders::finish, "finish", picture.width(), picture.height()},
                         bytes_of(params), {source, levels[0], levels[1], levels[2], levels[3]}));
    TRY(commands.submit());
    return Picture(finished, picture.representation());
}

}  // namespace stage
