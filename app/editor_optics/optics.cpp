/*
 * Limits the optics settings to ranges that can be used and works out how many pictures make up a
 * frame. resolve_optics_params also decides dithering, and optics_activity hands on that flag as
 * the sign that the drawn picture must be finished. sample_time divides by the count from
 * optics_activity, which is at least 1.
 */
#include "editor_optics/optics.h"

#include <algorithm>
#include <cmath>

namespace app {

namespace {

constexpr uint32_t max_samples = 16;
constexpr float least_lens = 0.000001F;

// std::clamp would let NaN through. Infinity takes the fallback too, not the nearest bound: an
// infinite bloom becomes 0, not 2.
float within(float value, float low, float high, float otherwise) {
    return std::isfinite(value) ? std::clamp(value, low, high) : otherwise;
}

// An invalid angle counts as 180 degrees.
double open_angle(const OpticsSpec& optics) {
    return within(optics.shutter_angle, 0, 360, 180);
}

}  // namespace

OpticsActivity optics_activity(const OpticsSpec& optics) {
    const OpticsParams params = resolve_optics_params(optics, 0);
    const bool blurs = open_angle(optics) > 0 && optics.shutter_samples >= 2;
    return {.samples = blurs ? std::min<uint32_t>(optics.shutter_samples, max_samples) : 1,
            .finishes = params.dither};
}

double sample_time(const OpticsSpec& optics, uint32_t sample) {
    // With 180 degrees and 4 samples, the times are 0, 0.125, 0.25 and 0.375. A closed shutter
    // gives 0.
    return open_angle(optics) / 360 * sample / optics_activity(optics).samples;
}

OpticsParams resolve_optics_params(const OpticsSpec& optics, uint32_t seed) {
    OpticsParams params = {.bloom = within(optics.bloom, 0, 2, 0),
                           .threshold = within(optics.bloom_threshold, 0, 1.5F, 0.72F),
                           .radius = within(optics.bloom_radius, 0.25F, 3, 1),
                           .lens = within(optics.lens_distortion, -0.5F, 0.5F, 0),
                           .aberration = within(optics.chromatic_aberration, 0, 1, 0),
                           .grain = within(optics.grain, 0, 1, 0),
                           .seed = seed};
    // The tests for `lens != 0` below would otherwise request finishing for a distortion too small
    // to matter.
    if (std::abs(params.lens) < least_lens) params.lens = 0;
    // Computed colours would show bands without it.
    params.dither = optics.dither || (open_angle(optics) > 0 && optics.shutter_samples >= 2) ||
                    params.bloom > 0 || params.lens != 0 || params.aberration > 0 || params.grain > 0;
    return params;
}

}  // namespace app
