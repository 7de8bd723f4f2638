// Values between the values of two keys.
#pragma once

#include <span>

#include "stage-anim/curve/easing.h"

namespace stage {

// a at 0, b at 1. Two far numbers can lie further apart than a double reaches.
inline double blend(double a, double b, double p) {
    double distance = b - a;
    return std::isfinite(distance) ? a + distance * p : a * (1 - p) + b * p;
}
Rgba blend(Rgba a, Rgba b, double p);  // of straight components

double interp_numbers(const Easing& easing, double a, double b, double u);

// The value at the fraction u of the segment from a to b.
PropValue interp_key_values(const Easing& easing, const PropValue& a, const PropValue& b, double u);
PropValue interp_key_values(const Interp& interp, const PropValue& a, const PropValue& b, double u,
                            double duration);

using Stops = std::vector<GradientStop>;
Stops interp_gradient(std::span<const GradientStop> a, std::span<const GradientStop> b, double p);
// One stop for each offset; the offsets ascend and may repeat.
Stops resample_stops(std::span<const GradientStop> stops, std::span<const double> offsets);

}  // namespace stage
