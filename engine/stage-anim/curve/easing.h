// The progress between two keys at a fraction of their time.
#pragma once

#include "stage-core/value/key.h"

namespace stage {

// An interpolation over a segment of known length, with everything computed that doesn't depend on the time.
struct Easing {
    enum class Kind : uint8_t { Hold, Linear, Bezier, ValueCurve, Elastic, Spring };

    Kind kind = Kind::Hold;
    Ease ease = Ease::In;  // for Elastic
    // Bezier: x1, y1, x2, y2. ValueCurve: x1, dv1, x2, dv2. Elastic: amplitude, period. Spring: frequency,
    // damping, speed.
    double a = 0, b = 0, c = 0, d = 0;
};
Easing make_easing(const Interp& interp, double duration);

// 0 is the earlier key's value and 1 the later one's. Value curves blend numbers themselves; here they
// progress evenly.
double ease_progress(const Easing& easing, double u);
double ease_progress(const Interp& interp, double u, double duration);

// The curve (x1, y1, x2, y2) closest to an interpolation, for edits that need handles.
interp::Bezier interp_bezier_form(const Interp& interp);
// A spring becomes the curve that best fits its movement over the duration; others are returned unchanged.
Interp spring_bezier_fit(const Interp& interp, double duration);

}  // namespace stage
