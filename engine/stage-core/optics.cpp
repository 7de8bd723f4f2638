/*
 * Brings optics settings into range: the sample count against its own maximum, the floats through
 * the member pointers in optics_ranges.
 */
#include "stage-core/optics.h"

#include <algorithm>

namespace stage {

OpticsSettings clamp_optics_settings(OpticsSettings settings) {
    settings.shutter_samples = std::min(settings.shutter_samples, max_shutter_samples);
    for (const OpticsRange& range : optics_ranges) {
        float& value = settings.*range.member;
        value = std::clamp(value, range.min, range.max);
    }
    return settings;
}

}  // namespace stage
