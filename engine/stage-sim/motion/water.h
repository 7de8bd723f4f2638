// A water surface, and what falls onto it.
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
    // Shows the surface as grey heights; otherwise it is shown in relief.
    struct HeightView {
        double brightness, contrast, gamma;
    };
    struct Caustics {
        std::string surface;  // a layer whose picture is the surface, or empty
        double height = 0;
        std::string light;  // a layer
        double depth = 0;
    };

    std::vector<WaveImpact> impacts;  // for a single step
    std::string ground;               // a layer, or empty
    bool reflect = false;
    std::optional<HeightView> height_view;
    double speed = 0, drag = 0;
    std::optional<Caustics> caustics;
};

// For sim_waves, sim_drizzle and sim_caustics on a canvas of this size.
Result<WaveConfig, SimError> build_wave_config(const PartNode& part, uint32_t width, uint32_t height,
                                               double time);

// At most one drop falls in each step, and it is always the same.
Result<std::optional<WaveImpact>, SimError> raindrop_at_step(uint32_t width, uint32_t height, uint32_t seed,
                                                             double time, double rate);

}  // namespace stage
