// The finishing of a drawn frame: what the lens and the film add to it.
#pragma once

#include <cstdint>

#include "base/json/record.h"

namespace app {

struct OpticsSpec {
    uint8_t shutter_samples = 0;  // pictures for each frame; 0 and 1 mean one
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
    bool finishes = false;  // otherwise the drawn picture is the frame
};
OpticsActivity optics_activity(const OpticsSpec& optics);
// When sample n of a frame is drawn, in frames after its begin.
double sample_time(const OpticsSpec& optics, uint32_t sample);

// The settings within their ranges, as the finishing of one frame takes them.
struct OpticsParams {
    float bloom = 0, threshold = 0.72F, radius = 1;
    float lens = 0, aberration = 0, grain = 0;
    bool dither = false;
    uint32_t seed = 0;  // another for each frame, so that grain moves
};
OpticsParams resolve_optics_params(const OpticsSpec& optics, uint32_t seed);

}  // namespace app

template <>
inline constexpr stage::JsonForm<app::OpticsSpec> stage::json_form<app::OpticsSpec> =
    record_or_array_form<app::OpticsSpec>(json_record_of<app::OpticsSpec>);
