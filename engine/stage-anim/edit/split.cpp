/*
 * Cuts a segment at a fraction u of its time and returns the new key's value with an interpolation
 * for each side. split_segment samples and normalizes the value, then chooses by the kind of
 * interpolation. Easing curves are cut and stretched to run from (0, 0) to (1, 1) again; where
 * that fails for numbers, they are cut as value curves instead. The result is exact only if
 * normalizing left the sample unchanged and no handle had to be shortened. merge.cpp relies on
 * this flag to test its candidates.
 */
#include "stage-anim/edit/split.h"

#include <algorithm>
#include <cmath>

#include "base/match.h"
#include "stage-anim/curve/bezier_time.h"
#include "stage-anim/curve/easing.h"
#include "stage-anim/sample/blend.h"

namespace stage {
namespace {

// The inner control points of one half of a curve. Their x is a fraction of that half's duration.
struct Half {
    Point first, second;
};

// A curve cut at s by de Casteljau's method.
struct Cut {
    Half left, right;  // measured on the scale of the whole curve
    Point at;
};
// s is the curve's own parameter, not a time, so callers first turn u into s with solve_bezier_x.
// For heights 0, 0, 1, 1 and s = 0.5 the inner points are 0 and 0.25 on the left, 0.75 and 1 on
// the right, and they meet at 0.5.
Cut cut_curve(Point p0, Point p1, Point p2, Point p3, double s) {
    Point p01 = lerp(p0, p1, s), p12 = lerp(p1, p2, s), p23 = lerp(p2, p3, s);
    Point p012 = lerp(p01, p12, s), p123 = lerp(p12, p23, s);
    return {{p01, p012}, {p123, p23}, lerp(p012, p123, s)};
}

// Shortens handles that reach beyond their half's time. `start` and `end` are the curve's values at both ends
// of the half. Returns true if that changed the curve.
bool clamp_times(Half& half, double start, double end) {
    auto& [a, b] = half;
    bool outside = a.x < 0 || a.x > 1 || b.x < 0 || b.x > 1;
    // The handle slides back along its own line until its time is 1, so its direction stays: with
    // start 0, (2, 0.6) becomes (1, 0.3). This needs the old x and must come before the clamps.
    if (a.x > 1) a.y = start + (a.y - start) / a.x;
    // The mirror case, measured from the end point at time 1: with end 1, (-1, 0) becomes (0,
    // 0.5).
    if (b.x < 0) b.y = end + (b.y - end) / (1 - b.x);
    a.x = std::clamp(a.x, 0.0, 1.0);
    b.x = std::clamp(b.x, 0.0, 1.0);
    return outside;
}

// Callers compare the result with the value they passed in to learn whether the new key left the
// curve. Without a definition, only the range is skipped; colours are still quantized.
PropValue normalize_split_value(PropValue value, const PropDef* def) {
    if (Rgba* color = std::get_if<Rgba>(&value)) *color = quantize_color_8bit(*color);
    if (GradientValue* gradient = std::get_if<GradientValue>(&value)) {
        for (GradientStop& stop : gradient->stops) stop.color = quantize_color_8bit(stop.color);
    }
    return def ? clamp_prop_value_to_def(std::move(value), def->range) : value;
}

// Numbers carry rounding errors in proportion to their own size, not only to the change between them.
double number_tolerance(double change, double a, double m, double b) {
    return change * 1e-9 + std::max({std::abs(a), std::abs(m), std::abs(b)}) * 0x1p-50;
}

// u must lie strictly between 0 and 1, since both it and 1 - u are divisors here. Heights are
// distances from a, so d is where the new key lies and change where the segment ends.
SplitResult split_value_curve(const Interp& interp, double a, double m, double b, double u) {
    auto [x1, dv1, x2, dv2] = value_curve_handles(interp, a, b);
    double change = b - a, d = m - a;
    Cut cut = cut_curve({0, 0}, {x1, dv1}, {x2, change + dv2}, {1, change}, solve_bezier_x(x1, x2, u));
    // Only times are stretched to the half's own duration. Heights stay in values, which is why a
    // half without any change in value can still be cut.
    auto part = [](Half half, double from, double length) {
        half.first.x = (half.first.x - from) / length;
        half.second.x = (half.second.x - from) / length;
        return half;
    };
    Half left = part(cut.left, 0, u), right = part(cut.right, u, 1 - u);
    bool clamped = clamp_times(left, 0, d);
    clamped |= clamp_times(right, d, change);

    // m may have been moved by normalizing, so the gap between the cut and the new key is measured
    // too.
    double error = std::abs(cut.at.y - d);
    // The handles count as well: a curve that leaves a value and returns to it has a change of 0,
    // yet its size isn't 0.
    double largest = std::max({std::abs(change), std::abs(dv1), std::abs(dv2)});
    // Each handle is stored relative to the key at its own end. With a = 10, m = 14 and b = 20, a
    // right handle at height 9 becomes 9 - 10 = -1.
    return {
        .value = m,
        .left = interp::ValueCurve{left.first.x, left.first.y, left.second.x, left.second.y - d},
        .right =
            interp::ValueCurve{right.first.x, right.first.y - d, right.second.x, right.second.y - change},
        .exact = !clamped && error <= number_tolerance(largest, a, m, b),
        .tangent = clamped ? Tangent::Broken : Tangent::Aligned,
    };
}

// Both halves of an easing curve, each stretched to run from (0, 0) to (1, 1) again. A half can't be
// stretched if the curve doesn't advance in it.
struct EasingHalves {
    double progress;
    std::optional<Half> left, right;
    bool clamped = false;
};
// Progress may lie outside 0 to 1 when the curve overshoots. At 1.2 the right half has the height
// -0.2, and stretching still works because the sign cancels out.
EasingHalves split_easing(const interp::Bezier& curve, double u) {
    constexpr double flat = 1e-9;
    Cut cut = cut_curve({0, 0}, {curve.x1, curve.y1}, {curve.x2, curve.y2}, {1, 1},
                        solve_bezier_x(curve.x1, curve.x2, u));
    double p = cut.at.y;
    auto stretched = [](const Half& half, Point from, Point size) {
        auto point = [&](Point at) { return Point{(at.x - from.x) / size.x, (at.y - from.y) / size.y}; };
        return Half{point(half.first), point(half.second)};
    };
    EasingHalves halves{p, {}, {}};
    // A half with almost no progress is left empty, as dividing by its height would blow up the
    // handles. With u = 0.5 and p = 0.25, a handle at (0.2, 0.1) becomes (0.4, 0.4).
    if (std::abs(p) > flat) halves.left = stretched(cut.left, {0, 0}, {u, p});
    if (std::abs(1 - p) > flat) halves.right = stretched(cut.right, {u, p}, {1 - u, 1 - p});
    for (auto* half : {&halves.left, &halves.right}) {
        if (*half && clamp_times(**half, 0, 1)) halves.clamped = true;
    }
    return halves;
}

interp::Bezier to_bezier(const Half& half) {
    return {half.first.x, half.first.y, half.second.x, half.second.y};
}

// Handles scale with the change over their own half. This tells whether they still have their old effect when
// the new value differs slightly from the curve's.
bool halves_fit(const EasingHalves& halves, const PropValue& a, const PropValue& m, const PropValue& b) {
    auto pull = [](const Half& half) {
        return std::max({1.0, std::abs(half.first.y), std::abs(half.second.y)});
    };
    double left = pull(*halves.left), right = pull(*halves.right), p = halves.progress;
    auto fits = [&](double a, double m, double b, double tolerance) {
        // Each side's real change is compared with its share of the whole change, and the miss is
        // multiplied by the tallest handle, which would enlarge it by as much. From 0 to 10 with p
        // = 0.25, the new value should be near 2.5.
        return left * std::abs((m - a) - p * (b - a)) <= tolerance &&
               right * std::abs((b - m) - (1 - p) * (b - a)) <= tolerance;
    };
    if (const double* from = std::get_if<double>(&a)) {
        double middle = std::get<double>(m), to = std::get<double>(b);
        return fits(*from, middle, to, number_tolerance(std::abs(to - *from), *from, middle, to));
    }
    const Rgba *from = std::get_if<Rgba>(&a), *middle = std::get_if<Rgba>(&m), *to = std::get_if<Rgba>(&b);
    // Kinds other than numbers and colours, such as gradients, are never said to fit.
    if (!from || !middle || !to) return false;
    return fits(from->r, middle->r, to->r, 1e-6) && fits(from->g, middle->g, to->g, 1e-6) &&
           fits(from->b, middle->b, to->b, 1e-6) && fits(from->a, middle->a, to->a, 1e-6);
}

// `faithful` says that the new key has the curve's own value.
SplitResult split_bezier(const Interp& interp, const PropValue& a, PropValue m, const PropValue& b, double u,
                         bool faithful) {
    EasingHalves halves = split_easing(interp_bezier_form(interp), u);
    bool whole = halves.left && halves.right && !halves.clamped;
    if (whole && faithful && halves_fit(halves, a, m, b)) {
        return {std::move(m), to_bezier(*halves.left), to_bezier(*halves.right), true, Tangent::Aligned};
    }
    const double *from = std::get_if<double>(&a), *to = std::get_if<double>(&b);
    // Numbers can fall back on value curves, which need no division by progress and so also cover
    // flat halves and keys moved off the curve.
    if (from && to) {
        SplitResult split = split_value_curve(interp, *from, std::get<double>(m), *to, u);
        split.exact &= faithful;
        return split;
    }
    auto side = [](const std::optional<Half>& half, bool still) -> Interp {
        // If the half is missing or its two keys are equal, a straight line takes its place.
        if (!half || still) return interp::Linear{};
        return to_bezier(*half);
    };
    // Both sides compare against m, so they must be built before m is moved into the result.
    Interp left = side(halves.left, m == a), right = side(halves.right, m == b);
    return {std::move(m), left, right, false, Tangent::Broken};
}

size_t stop_count(const PropValue& value) {
    const GradientValue* gradient = std::get_if<GradientValue>(&value);
    return gradient ? gradient->stops.size() : 0;
}

}  // namespace

// The last lambda catches the kinds not listed, so a new one has no handles until it is added
// here.
bool has_handles(const Interp& interp) {
    return match(
        interp, [](const interp::Linear&) { return true; }, [](const interp::Smooth&) { return true; },
        [](const interp::Bezier&) { return true; }, [](const interp::ValueCurve&) { return true; },
        [](const auto&) { return false; });
}

// A value curve is returned as it is, whatever a and b are. For a line from 0 to 9 the handles are
// 3 and -3; for an easing with y2 = 0.8 over a change of 10, dv2 is -2.
interp::ValueCurve value_curve_handles(const Interp& interp, double a, double b) {
    if (const auto* own = std::get_if<interp::ValueCurve>(&interp)) return *own;
    double change = b - a;
    if (std::holds_alternative<interp::Linear>(interp)) return {1.0 / 3, change / 3, 2.0 / 3, -change / 3};
    auto [x1, y1, x2, y2] = interp_bezier_form(interp);
    return {x1, y1 * change, x2, (y2 - 1) * change};
}

SplitResult split_segment(const Key& first, const Key& second, const PropDef* def, double u) {
    const PropValue &a = first.value, &b = second.value;
    const Interp& interp = first.interp;
    if (std::holds_alternative<interp::Hold>(interp)) {
        PropValue value = normalize_split_value(a, def);
        bool exact = value == a;
        return {std::move(value), interp, interp, exact, Tangent::Broken};
    }
    PropValue sampled = interp_key_values(interp, a, b, u, second.time - first.time);
    PropValue m = normalize_split_value(sampled, def);
    // Gradients with different numbers of stops never count as faithful. Other kinds give 0 on
    // both sides and pass.
    bool faithful = m == sampled && stop_count(a) == stop_count(b);

    if (std::holds_alternative<interp::Linear>(interp)) {
        return {std::move(m), interp, interp, faithful, Tangent::Aligned};
    }
    if (std::holds_alternative<interp::Smooth>(interp) || std::holds_alternative<interp::Bezier>(interp)) {
        return split_bezier(interp, a, std::move(m), b, u, faithful);
    }
    const double *from = std::get_if<double>(&a), *to = std::get_if<double>(&b);
    if (std::holds_alternative<interp::ValueCurve>(interp) && from && to) {
        SplitResult split = split_value_curve(interp, *from, std::get<double>(m), *to, u);
        split.exact &= faithful;
        return split;
    }
    // What is left, such as springs, can't be cut here. Both halves get the whole interpolation
    // again, so the motion changes and exact is false.
    return {std::move(m), interp, interp, false, Tangent::Broken};
}

}  // namespace stage
