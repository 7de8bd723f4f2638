/*
 * Computes progress curves that can pass 1 before they settle there. Both curve functions return 0
 * for u up to 0 and 1 for u from 1 on, because the formulas themselves only come close to 1 at the
 * end. For a spring with starting speed 0, spring_fit_omega gives a frequency that keeps this last
 * jump small.
 */
#include "stage-anim/curve/response.h"

#include <cmath>
#include <numbers>

namespace stage {

double elastic_ease(Ease ease, double amplitude, double period, double u) {
    if (u <= 0) return 0;
    if (u >= 1) return 1;
    // This shift makes out(0) come to 0. The arcsine needs an amplitude of at least 1, otherwise
    // the result is NaN.
    double shift = period / (2 * std::numbers::pi) * std::asin(1 / amplitude);
    auto out = [&](double x) {
        return amplitude * std::exp2(-10 * x) * std::sin((x - shift) * (2 * std::numbers::pi) / period) + 1;
    };
    switch (ease) {
        case Ease::In:
            return 1 - out(1 - u);
        case Ease::Out:
            return out(u);
        case Ease::InOut:
            break;
    }
    return u < 0.5 ? (1 - out(1 - 2 * u)) / 2 : out(2 * u - 1) / 2 + 0.5;
}

double spring_step(const SpringMotion& spring, double u) {
    if (u <= 0) return 0;
    if (u >= 1) return 1;
    const auto [w, z, v] = spring;
    double position, momentum;  // of a spring released at 1, and of one pushed off from 0 with speed 1
    if (z < 1) {
        double envelope = std::exp(-w * z * u);
        double damped = w * std::sqrt((1 - z) * (1 + z));
        position = envelope * std::cos(damped * u);
        momentum = damped > 0 ? envelope * std::sin(damped * u) / damped : envelope * u;
    } else if (z > 1) {
        double root = std::sqrt(z - 1) * std::sqrt(z + 1);
        // Equals exp(-w * u * (z - root)), but avoids subtracting two nearly equal numbers when z
        // is large.
        double envelope = std::exp(-w * u / (z + root));
        double spread = 2 * w * root;
        position = envelope * (std::exp(-spread * u) + 1) / 2;
        momentum = spread > 0 ? envelope * -std::expm1(-spread * u) / spread : envelope * u;
    } else {
        position = std::exp(-w * u);
        momentum = u * position;
    }
    return 1 - (position + momentum * (w * z - v));
}

double spring_fit_omega(double damping) {
    constexpr double ln_1000 = 6.907755278982137;
    double z =
        damping < 0.9999 ? damping : 0.9999;  // a critical spring never crosses 1: use the nearest that does
    // Bounds the oscillation by its envelope at u = 1. Damping 0.5 gives (0.456 + 6.908) / 0.5,
    // about 14.73.
    return (std::log(1 + z / std::sqrt((1 - z) * (1 + z))) + ln_1000) / z;
}

}  // namespace stage
