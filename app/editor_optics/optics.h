// Settings for finishing a drawn frame: the effects of shutter, lens and film.
#pragma once

#include <cstdint>

#include "base/json/record.h"

namespace app {

struct OpticsSpec {
    uint8_t shutter_samples = 0;  // pictures per frame; 0 and 1 both mean one
    float shutter_angle = 180;    // degrees
    float bloom = 0, bloom_threshold = 0.72F, bloom_radius = 1;
    float lens_distortion = 0, chromatic_aberration = 0, grain = 0;
    bool dither = false;
    bool operator==(const OpticsSpec&) const = default;
};
constexpr auto json_record(OpticsSpec*) {
    using stage::Always, stage::json_member;
    return stage::json_members("OpticsSpec",
                               json_member<&OpticsSpec::shutter_samples>("shutter_samples", Always),
                               json_member<&OpticsSpec::shutter_angle>("shutter_angle", Always),
                               json_member<&OpticsSpec::bloom>("bloom", Always),
                               json_member<&OpticsSpec::bloom_threshold>("bloom_threshold", Always),
                               json_member<&OpticsSpec::bloom_radius>("bloom_radius", Always),
                               json_member<&OpticsSpec::lens_distortion>("lens_distortion", Always),
                               json_member<&OpticsSpec::chromatic_aberration>("chromatic_aberration", Always),
                               json_member<&OpticsSpec::grain>("grain", Always),
                               json_member<&OpticsSpec::dither>("dither", Always))
        .pass_over();
}

struct OpticsActivity {
    uint32_t samples = 1;
    bool finishes = false;  // if false, the drawn picture is used as it is
};
OpticsActivity optics_activity(const OpticsSpec& optics);
// Returns when a sample of a frame is drawn, counted in frames from its start.
double sample_time(const OpticsSpec& optics, uint32_t sample);

// The settings for one frame, limited to their valid ranges.
struct OpticsParams {
    float bloom = 0, threshold = 0.72F, radius = 1;
    float lens = 0, aberration = 0, grain = 0;
    bool dither = false;
    uint32_t seed = 0;  // differs for each frame, so that the grain moves
};
OpticsParams resolve_optics_params(const OpticsSpec& optics, uint32_t seed);

}  // namespace app

template <>
inline constexpr stage::JsonForm<app::OpticsSpec> stage::json_form<app::OpticsSpec> =
    record_or_array_form<app::OpticsSpec>(json_record_of<app::OpticsSpec>);
