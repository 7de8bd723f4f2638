// Values between the values of two keys.
#pragma once

#include <span>

#include "stage-anim/curve/easing.h"

namespace stage {

// Returns a for 0 and b for 1. Works even if their difference is too large for a double.
inline double blend(double a, double b, double p) {
    double distance = b - a;
    return std::isfinite(distance) ? a + distance * p : a * (1 - p) + b * p;
}
Rgba blend(Rgba a, Rgba b, double p);  // blends straight components

double interp_numbers(const Easing& easing, double a, double b, double u);

// The value at the fraction u of the segment from a to b.
PropValue interp_key_values(const Easing& easing, const PropValue& a, const PropValue& b, double u);
PropValue interp_key_values(const Interp& interp, const PropValue& a, const PropValue& b, double u,
                            double duration);

using Stops = std::vector<GradientStop>;
Stops interp_gradient(std::span<const GradientStop> a, std::span<const GradientStop> b, double p);
// Returns one stop for each offset. The offsets must be ascending, but may repeat.
Stops resample_stops(std::span<const GradientStop> stops, std::span<const double> offsets);

}  // namespace stage
