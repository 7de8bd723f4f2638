// A water surface and what falls on it.
#pragma once

#include <optional>
#include <vector>

#include "stage-sim/error.h"

namespace stage {

struct WaveImpact {
    double x, y, radius, strength;
    bool operator==(const WaveImpact&) const = default;
};

struct WaveConfig {
    // The surface as grey heights; else it is shown in relief.
    struct HeightView {
        double brightness, contrast, gamma;
    };
    struct Caustics {
        std::string surface;  // a layer whose picture is the surface, or none
        double height = 0;
        std::string light;  // a layer
        double depth = 0;
    };

    std::vector<WaveImpact> impacts;  // of one step
    std::string ground;               // a layer, or none
    bool reflect = false;
    std::optional<HeightView> height_view;
    double speed = 0, drag = 0;
    std::optional<Caustics> caustics;
};

// For sim_waves, sim_drizzle and sim_caustics on a canvas of that size.
Result<WaveConfig, SimError> build_wave_config(const PartNode& part, uint32_t width, uint32_t height,
                                               double time);

// At most one drop falls in a step, and always the same.
Result<std::optional<WaveImpact>, SimError> raindrop_at_step(uint32_t width, uint32_t height, uint32_t seed,
                                                             double time, double rate);

}  // namespace stage
