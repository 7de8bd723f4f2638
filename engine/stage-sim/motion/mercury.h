// Particles that flow together like liquid metal.
#pragma once

#include "stage-sim/picture.h"
#include "stage-sim/sample.h"

namespace stage {

struct MercuryLook {
    double threshold = 0;  // the density at which the metal begins
    Vec3 light;            // towards it
    double gloss = 0, gain = 0;
    Rgba color;  // sRGB with straight alpha
    bool operator==(const MercuryLook&) const = default;
};

// The metal lies flat: display motions that lift its particles off the canvas are undone.
void flatten_mercury(ParticleFrame& frame);

// The lit surface, on a canvas of that size.
Result<LinearPicture, SimError> draw_mercury(const MercuryLook& look, const ParticleFrame& frame,
                                             uint32_t width, uint32_t height);

}  // namespace stage
