// Easing along a cubic Bézier curve from (0, 0) to (1, 1), with time on the x axis and progress on the y
// axis.
#pragma once

namespace stage {

// One coordinate of the curve at s; c1 and c2 are the inner control values.
inline double bezier_unit(double c1, double c2, double s) {
    double r = 1 - s;
    return 3 * r * r * s * c1 + 3 * r * s * s * c2 + s * s * s;
}

// The s from 0 to 1 at which the curve's time is u. x1 and x2 must be between 0 and 1.
double solve_bezier_x(double x1, double x2, double u);

// The curve's time at s minus u, rounded only at the end: near a root the plain difference is just noise.
double bezier_x_residual_exact(double x1, double x2, double s, double u);

}  // namespace stage
