// Progress that overshoots: elastic bands and damped springs. u is the fraction of the segment's time.
#pragma once

#include "stage-core/value/key.h"

namespace stage {

double elastic_ease(Ease ease, double amplitude, double period, double u);

// A damped spring that is released at 0 and pulled towards 1. It always ends exactly at 1.
struct SpringMotion {
    double frequency;  // undamped, in radians per segment
    double damping;    // 1 is critical
    double speed;      // at the start, in progress per segment
};
double spring_step(const SpringMotion& spring, double u);

// The frequency at which a spring is within a thousandth of 1 by the end of the segment.
double spring_fit_omega(double damping);

}  // namespace stage
