/*
 * Turns each kind of interpolation into an Easing, a kind with up to four numbers, and computes
 * progress from it at a time from 0 to 1. make_easing does the work that doesn't depend on the
 * time, so it can be done once for many calls of ease_progress. For users that need a Bézier
 * curve, the other functions convert exactly where possible or fit one to sampled progress.
 */
#include "stage-anim/curve/easing.h"

#include <cmath>

#include "base/match.h"
#include "stage-anim/curve/bezier_time.h"
#include "stage-anim/curve/response.h"

namespace stage {
namespace {

constexpr double third = 1.0 / 3, two_thirds = 2.0 / 3;
// Handles at thirds on both axes make x and y equal s, so progress equals time.
constexpr interp::Bezier straight{third, third, two_thirds, two_thirds};
constexpr interp::Bezier smooth_curve{0.42, 0, 0.58, 1};

Easing bezier_easing(const interp::Bezier& curve) {
    return {Easing::Kind::Bezier, Ease::In, curve.x1, curve.y1, curve.x2, curve.y2};
}

// With its handles at one and two thirds of the time, the curve runs evenly in time. That leaves two
// unknowns, y1 and y2, which least squares find from 257 points.
interp::Bezier fit_bezier(const Easing& easing) {
    double s11 = 0, s12 = 0, s22 = 0, r1 = 0, r2 = 0;
    for (int i = 0; i <= 256; ++i) {
        double u = i / 256.0;
        double b1 = 3 * u * (1 - u) * (1 - u), b2 = 3 * u * u * (1 - u);
        // The end point at 1 contributes u³ whatever the handles are, so only the rest is fitted.
        double rest = ease_progress(easing, u) - u * u * u;
        s11 += b1 * b1;
        s12 += b1 * b2;
        s22 += b2 * b2;
        r1 += rest * b1;
        r2 += rest * b2;
    }
    // Solves the two normal equations by Cramer's rule. b1 and b2 aren't multiples of each other,
    // so the determinant isn't zero.
    double determinant = s11 * s22 - s12 * s12;
    return {third, (r1 * s22 - r2 * s12) / determinant, two_thirds, (r2 * s11 - r1 * s12) / determinant};
}

}  // namespace

Easing make_easing(const Interp& interp, double duration) {
    using Kind = Easing::Kind;
    return match(
        interp,  //
        [](const interp::Hold&) { return Easing{}; },
        [](const interp::Linear&) { return Easing{Kind::Linear}; },
        [](const interp::Smooth&) { return bezier_easing(smooth_curve); },
        [](const interp::Bezier& i) { return bezier_easing(i); },
        [](const interp::ValueCurve& i) {
            // ease_progress returns plain time for this kind; the handles are only carried along.
            return Easing{Kind::ValueCurve, Ease::In, i.x1, i.dv1, i.x2, i.dv2};
        },
        [](const interp::Elastic& i) {
            return Easing{Kind::Elastic, i.ease, i.amplitude, i.period};
        },
        [&](const interp::Spring& i) {
            // Time runs from 0 to 1, so rates are multiplied by the duration. Stiffness 100, mass
            // 1 and damping 10 over 2 seconds give a frequency of 20 and a damping ratio of 0.5.
            // Mass and stiffness must be positive.
            double frequency = duration * std::sqrt(i.stiffness / i.mass);
            double damping = i.damping / (2 * std::sqrt(i.mass * i.stiffness));
            return Easing{Kind::Spring, Ease::In, frequency, damping, duration * i.velocity};
        },
        [](const interp::SpringFit& i) {
            // A bounce of 0.25 gives a damping ratio of 0.75. The frequency follows from that
            // alone, so the duration has no effect.
            double damping = 1 - i.bounce;
            return Easing{Kind::Spring, Ease::In, spring_fit_omega(damping), damping, 0};
        });
}

double ease_progress(const Easing& easing, double u) {
    // Binds by position, so the order of Easing's fields matters here.
    const auto& [kind, ease, a, b, c, d] = easing;
    switch (kind) {
        case Easing::Kind::Hold:
            return 0;
        case Easing::Kind::Linear:
        case Easing::Kind::ValueCurve:
            return u;
        case Easing::Kind::Bezier:
            if (u <= 0) return 0;
            if (u >= 1) return 1;
            // a and c are the handles' times, b and d their progress: first find s for the time,
            // then read progress there.
            return bezier_unit(b, d, solve_bezier_x(a, c, u));
        case Easing::Kind::Elastic:
            return elastic_ease(ease, a, b, u);
        case Easing::Kind::Spring:
            return spring_step({a, b, c}, u);
    }
    return u;
}

// Builds the Easing on each call; for many times, call make_easing once instead.
double ease_progress(const Interp& interp, double u, double duration) {
    return ease_progress(make_easing(interp, duration), u);
}

// Knows no duration, so springs come out straight here, like linear and value curves. Pass them
// through spring_bezier_fit first to keep their shape.
interp::Bezier interp_bezier_form(const Interp& interp) {
    return match(
        interp,  //
        [](const interp::Hold&) {
            // Not a true hold, as a Bézier curve must reach 1, but progress is still below 0.01 at
            // half time.
            return interp::Bezier{1, 0, 1, 0};
        },
        [](const interp::Smooth&) { return smooth_curve; },  //
        [](const interp::Bezier& i) { return i; },
        [](const interp::Elastic& i) { return fit_bezier(make_easing(i, 1)); },
        [](const auto&) { return straight; });
}

Interp spring_bezier_fit(const Interp& interp, double duration) {
    bool spring =
        std::holds_alternative<interp::Spring>(interp) || std::holds_alternative<interp::SpringFit>(interp);
    // Everything but springs comes back unchanged.
    return spring ? fit_bezier(make_easing(interp, duration)) : interp;
}

}  // namespace stage
