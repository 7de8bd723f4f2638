// Particles that merge like liquid metal.
#pragma once

#include "stage-sim/picture.h"
#include "stage-sim/sample.h"

namespace stage {

struct MercuryLook {
    double threshold = 0;  // the density above which there is metal
    Vec3 light;            // direction towards the light
    double gloss = 0, gain = 0;
    Rgba color;  // sRGB with straight alpha
    bool operator==(const MercuryLook&) const = default;
};

// Keeps the metal flat, by undoing motions that lift particles off the canvas.
void flatten_mercury(ParticleFrame& frame);

// Draws the lit surface on a canvas of this size.
Result<LinearPicture, SimError> draw_mercury(const MercuryLook& look, const ParticleFrame& frame,
                                             uint32_t width, uint32_t height);

}  // namespace stage
