// Progress that overshoots: elastic bands and damped springs. u is the fraction of the segment's time.
#pragma once

#include "stage-core/value/key.h"

namespace stage {

double elastic_ease(Ease ease, double amplitude, double period, double u);

// A damped spring that is released at 0 towards 1, and lands on 1 at the segment's end whatever it does then.
struct SpringMotion {
    double frequency;  // undamped, in radians for each segment
    double damping;    // 1 is critical
    double speed;      // at the start, in progress for each segment
};
double spring_step(const SpringMotion& spring, double u);

// The frequency with which a spring comes within a thousandth of 1 at the segment's end.
double spring_fit_omega(double damping);

}  // namespace stage
