// Optical effects that are applied to every frame of a project.
#pragma once

#include <cstdint>
#include <string_view>

namespace stage {

struct OpticsSettings {
    uint8_t shutter_samples = 0;
    float shutter_angle = 180;  // degrees
    float bloom = 0;
    float bloom_threshold = 0.72f;
    float bloom_radius = 1;
    float lens_distortion = 0;
    float chromatic_aberration = 0;
    float grain = 0;
    bool dither = true;
    uint32_t seed = 0;
    bool operator==(const OpticsSettings&) const = default;
};

constexpr uint8_t max_shutter_samples = 16;

struct OpticsRange {
    std::string_view name;
    float OpticsSettings::*member;
    float min, max;
};
inline constexpr OpticsRange optics_ranges[] = {
    {"shutter_angle", &OpticsSettings::shutter_angle, 0, 360},
    {"bloom", &OpticsSettings::bloom, 0, 2},
    {"bloom_threshold", &OpticsSettings::bloom_threshold, 0, 1.5},
    {"bloom_radius", &OpticsSettings::bloom_radius, 0.25, 3},
    {"lens_distortion", &OpticsSettings::lens_distortion, -0.5, 0.5},
    {"chromatic_aberration", &OpticsSettings::chromatic_aberration, 0, 1},
    {"grain", &OpticsSettings::grain, 0, 1},
};

// Settings are in range if they equal their clamped copy. NaN is kept, and never equals itself.
OpticsSettings clamp_optics_settings(OpticsSettings settings);

}  // namespace stage
