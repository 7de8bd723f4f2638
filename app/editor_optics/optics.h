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

struct OpticsActivity {
    uint32_t samples = 1;
    bool finishes = false;  // otherwise the averaged picture is the frame
};
OpticsActivity optics_activity(const OpticsSpec& optics);

}  // namespace app
