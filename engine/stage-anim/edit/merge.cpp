/*
 * Finds one interpolation to stand for two neighbouring segments once the key between them goes.
 * Numbers and colours with suitable curves get candidates from merge_cubics, which are tested by
 * splitting them at the removed key with split_segment and comparing the halves with the old
 * segments. When no candidate comes close enough, the outer handles of both segments are rescaled
 * to the whole time and the result is marked inexact. Holds, pairs of linear segments, springs and
 * the other kinds of value are settled by fixed rules in merge_segments, whose tests depend on
 * their order.
 */
#include "stage-anim/edit/merge.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "stage-anim/curve/easing.h"
#include "stage-anim/edit/split.h"
#include "stage-anim/sample/blend.h"
#include "stage-anim/sample/checked.h"

namespace stage {
namespace {

template <class Kind>
bool is(const Interp& interp) {
    return std::holds_alternative<Kind>(interp);
}

// ValueCurve is left out because its handles are measured in values, not in progress from 0 to 1.
bool is_easing(const Interp& interp) {
    return is<interp::Linear>(interp) || is<interp::Smooth>(interp) || is<interp::Bezier>(interp);
}
bool is_spring(const Interp& interp) {
    return is<interp::Spring>(interp) || is<interp::SpringFit>(interp);
}

// Two neighbouring segments. The removed key lies at the fraction u of their whole time.
struct Joint {
    // These are references, so a Joint must not outlive the keys it was made from. The first
    // segment is shaped by before.interp, the second by removed.interp.
    const Key &before, &removed, &after;
    double u;
};

// Easing curves from 0 to 1 that could replace both segments if the removed key lies at the progress y.
std::vector<Interp> bezier_candidates(const Joint& joint, double y) {
    auto [x1a, y1a, x2a, y2a] = interp_bezier_form(joint.before.interp);
    auto [x1b, y1b, x2b, y2b] = interp_bezier_form(joint.removed.interp);
    double u = joint.u, v = 1 - u, z = 1 - y;
    // Each half is shrunk into its own box of the whole curve, (0, 0) to (u, y) and (u, y) to (1,
    // 1). With u = 0.5 and y = 0.4, a first handle at (0.6, 0.5) lands on (0.3, 0.2).
    Cubic a{{{0, 0}, {u * x1a, y * y1a}, {u * x2a, y * y2a}, {u, y}}};
    Cubic b{{{u, y}, {u + v * x1b, y + z * y1b}, {u + v * x2b, y + z * y2b}, {1, 1}}};
    std::vector<Interp> candidates;
    for (const Cubic& w : merge_cubics(a, b)) {
        candidates.push_back(interp::Bezier{w.p[1].x, w.p[1].y, w.p[2].x, w.p[2].y});
    }
    return candidates;
}

// The values of the three keys, and how far the later ones are from the first.
struct Numbers {
    double a, m, b;
    double to_m() const { return m - a; }
    double to_b() const { return b - a; }
};

// Does the same as bezier_candidates with y as the distance from the first value. Nothing is
// divided by the whole change, so this also works when the outer keys have equal values.
void add_value_curves(std::vector<Interp>& candidates, const Joint& joint, const Numbers& n) {
    auto [x1a, dv1a, x2a, dv2a] = value_curve_handles(joint.before.interp, n.a, n.m);
    auto [x1b, dv1b, x2b, dv2b] = value_curve_handles(joint.removed.interp, n.m, n.b);
    double u = joint.u, v = 1 - u, m = n.to_m(), end = n.to_b();
    Cubic a{{{0, 0}, {u * x1a, dv1a}, {u * x2a, m + dv2a}, {u, m}}};
    Cubic b{{{u, m}, {u + v * x1b, m + dv1b}, {u + v * x2b, end + dv2b}, {1, end}}};
    for (const Cubic& w : merge_cubics(a, b)) {
        // The second handle is stored relative to the last key. With keys 10, 14 and 20, end is
        // 10, and a handle at y = 7 becomes -3.
        candidates.push_back(interp::ValueCurve{w.p[1].x, w.p[1].y, w.p[2].x, w.p[2].y - end});
    }
}

// A curve that could replace the two segments, and how far it misses them when split at the removed key
// again.
struct MergeCandidate {
    Interp interp;
    // value_error is in the units of the keys, time_error a fraction of the time of both segments
    // together.
    double value_error, time_error;
    double scale;  // of the compared values
    bool exact;
};
// Empty if the candidate's parameters are refused or a measure isn't finite. Here m and end are
// distances from the first key's value, not the values themselves.
std::optional<MergeCandidate> score_merge_candidate(const Interp& candidate, const Joint& joint, double m,
                                                    double end) {
    if (!check_interp_params(candidate, ValueKind::Number)) return {};
    double u = joint.u;
    // The trial segment runs from 0 to end in one unit of time. It has no definition, so no
    // property range can shift the middle value.
    SplitResult split = split_segment({0, 0.0, candidate}, {1, end, interp::Hold{}}, nullptr, u);
    const double* middle = std::get_if<double>(&split.value);
    if (!middle) return {};

    interp::ValueCurve a = value_curve_handles(joint.before.interp, 0, m);
    interp::ValueCurve b = value_curve_handles(joint.removed.interp, m, end);
    interp::ValueCurve left = value_curve_handles(split.left, 0, *middle);
    interp::ValueCurve right = value_curve_handles(split.right, *middle, end);
    // Handle times are fractions of their own half, so they are weighted by its length before they
    // are compared. A miss of 0.01 in a half with u = 0.2 counts as 0.002.
    MergeCandidate result{
        .interp = candidate,
        .value_error =
            std::max({std::abs(*middle - m), std::abs(a.dv1 - left.dv1), std::abs(a.dv2 - left.dv2),
                      std::abs(b.dv1 - right.dv1), std::abs(b.dv2 - right.dv2)}),
        .time_error = std::max({u * std::abs(a.x1 - left.x1), u * std::abs(a.x2 - left.x2),
                                (1 - u) * std::abs(b.x1 - right.x1), (1 - u) * std::abs(b.x2 - right.x2)}),
        .scale = std::max({std::abs(m), std::abs(end - m), std::abs(end), std::abs(a.dv1), std::abs(a.dv2),
                           std::abs(b.dv1), std::abs(b.dv2)}),
        .exact = split.exact,
    };
    bool finite = std::isfinite(result.value_error + result.time_error + result.scale);
    return finite ? std::optional(std::move(result)) : std::nullopt;
}

std::optional<MergedInterp> best_candidate(const std::vector<Interp>& candidates, const Joint& joint,
                                           const Numbers& n) {
    // The differences in Numbers carry rounding errors in proportion to the keys' own values, so
    // the tolerances need this size besides the scale of the change.
    double size = std::max({std::abs(n.a), std::abs(n.m), std::abs(n.b)});
    std::optional<MergedInterp> best;
    double best_error = std::numeric_limits<double>::infinity();
    for (const Interp& candidate : candidates) {
        auto score = score_merge_candidate(candidate, joint, n.to_m(), n.to_b());
        if (!score) continue;
        double fine = score->scale * 1e-9;
        // The first candidate to pass wins at once, so the order of the list matters:
        // merge_numbers puts easing curves before value curves, and an easing curve is kept where
        // both would do.
        if (score->exact && score->time_error <= 1e-12 && score->value_error <= fine + size * 0x1p-50) {
            return MergedInterp{score->interp, true};
        }
        // The lower bound is the smallest normal double. It keeps a scale of 0 from giving 0 / 0,
        // which would be NaN and lose the comparison below.
        double error = score->time_error + score->value_error / std::max(score->scale, 0x1p-1022);
        // A looser test, with 16 times the allowance for rounding. What passes is the closest
        // curve so far, but isn't called exact.
        bool close = score->time_error <= 1e-9 && score->value_error <= fine + size * 0x1p-46;
        if (close && error < best_error) {
            best = MergedInterp{score->interp, false};
            best_error = error;
        }
    }
    return best;
}

// A spring has no handles of its own, so it takes those of the curve that fits it best.
Interp fitted(const Joint& joint) {
    return spring_bezier_fit(joint.removed.interp, joint.after.time - joint.removed.time);
}

// Turns a handle time of the first segment into a fraction of the whole: 0.5 with u = 0.4 gives
// 0.2.
double outer_x1(double x1, double u) {
    return std::clamp(u * x1, 0.0, 1.0);
}
// The same for the second segment, which starts at u: 0.5 with u = 0.4 gives 0.4 + 0.6 * 0.5 =
// 0.7.
double outer_x2(double x2, double u) {
    return std::clamp(u + (1 - u) * x2, 0.0, 1.0);
}

// Expects a number in the first key, since std::get throws on anything else. If one of the other
// two isn't a number, the result is a hold.
MergedInterp merge_numbers(const Joint& joint) {
    const double *m = std::get_if<double>(&joint.removed.value), *b = std::get_if<double>(&joint.after.value);
    if (!m || !b) return {interp::Hold{}};
    Numbers n{std::get<double>(joint.before.value), *m, *b};
    const Interp &first = joint.before.interp, &second = joint.removed.interp;
    if (has_handles(first) && has_handles(second)) {
        std::vector<Interp> candidates;
        // Progress is the change up to the removed key divided by the whole change, so equal outer
        // values have none. Then only value curves are tried.
        if (is_easing(first) && is_easing(second) && n.a != n.b) {
            candidates = bezier_candidates(joint, n.to_m() / n.to_b());
        }
        add_value_curves(candidates, joint, n);
        if (auto found = best_candidate(candidates, joint, n)) return *found;
    }
    // The outer handles keep their length in both seconds and value.
    interp::ValueCurve left = value_curve_handles(first, n.a, n.m);
    interp::ValueCurve right = value_curve_handles(fitted(joint), n.m, n.b);
    return {interp::ValueCurve{outer_x1(left.x1, joint.u), left.dv1, outer_x2(right.x2, joint.u), right.dv2}};
}

bool near(const interp::Bezier& a, const interp::Bezier& b) {
    // The tolerance is absolute up to a size of 1 and grows with x beyond it, so a handle at 50
    // may differ by 5e-8.
    auto same = [](double x, double y) { return std::abs(x - y) <= std::max(std::abs(x), 1.0) * 1e-9; };
    return same(a.x1, b.x1) && same(a.y1, b.y1) && same(a.x2, b.x2) && same(a.y2, b.y2);
}

// Returns the first candidate that gives back the removed colour and both old curves when split.
// Colours have no handles in values, so the halves are compared in their stretched form from (0,
// 0) to (1, 1).
std::optional<Interp> find_colour_merge(const std::vector<Interp>& candidates, ValueKind kind,
                                        const Joint& joint) {
    for (const Interp& candidate : candidates) {
        if (!check_interp_params(candidate, kind)) continue;
        SplitResult split =
            split_segment({joint.before.time, joint.before.value, candidate}, joint.after, nullptr, joint.u);
        const Rgba *value = std::get_if<Rgba>(&split.value), *m = std::get_if<Rgba>(&joint.removed.value);
        // split_segment quantizes the new colour even without a definition, so split.exact also
        // demands that quantizing left the sampled colour unchanged.
        if (!split.exact || !value || !m || !prop_value_is_finite(split.value)) continue;
        auto close = [](float a, float b) { return std::abs(double(a) - double(b)) <= 1e-6; };
        bool same_value =
            close(value->r, m->r) && close(value->g, m->g) && close(value->b, m->b) && close(value->a, m->a);
        if (same_value && near(interp_bezier_form(joint.before.interp), interp_bezier_form(split.left)) &&
            near(interp_bezier_form(joint.removed.interp), interp_bezier_form(split.right))) {
            return candidate;
        }
    }
    return {};
}

// The component that changes most shows how far the colour had come at the removed key.
struct ColourChange {
    double to_m = 0, to_b = 0;
};
// Equal changes go to the earlier component, in the order r, g, b, a. If the outer colours are the
// same, both fields stay 0.
ColourChange dominant_change(Rgba a, Rgba m, Rgba b) {
    ColourChange largest;
    for (float Rgba::*part : {&Rgba::r, &Rgba::g, &Rgba::b, &Rgba::a}) {
        double change = double(b.*part) - double(a.*part);
        if (std::abs(change) > std::abs(largest.to_b)) largest = {double(m.*part) - double(a.*part), change};
    }
    return largest;
}

MergedInterp merge_colours(const Joint& joint) {
    const Rgba *m = std::get_if<Rgba>(&joint.removed.value), *b = std::get_if<Rgba>(&joint.after.value);
    if (!m || !b) return {interp::Hold{}};
    ColourChange change = dominant_change(std::get<Rgba>(joint.before.value), *m, *b);
    // Without a change between the outer colours there is no progress to work out, and the
    // division below would be by 0.
    if (change.to_b == 0) return {interp::Linear{}};
    double y = change.to_m / change.to_b, u = joint.u;
    if (is_easing(joint.before.interp) && is_easing(joint.removed.interp)) {
        auto found = find_colour_merge(bezier_candidates(joint, y), ValueKind::Color, joint);
        if (found) return {*found, true};
    }
    interp::Bezier left = interp_bezier_form(joint.before.interp), right = interp_bezier_form(fitted(joint));
    // Handle heights are rescaled to the whole progress. With y = 0.25, a left y1 of 0.8 becomes
    // 0.2, and a right y2 of 0.6 becomes 0.25 + 0.75 * 0.6 = 0.7.
    return {interp::Bezier{outer_x1(left.x1, u), y * left.y1, outer_x2(right.x2, u), y + (1 - y) * right.y2}};
}

// The removed value must equal the straight line's value with no tolerance: between 0 and 10 at u
// = 0.25, 2.5 passes and 3 doesn't. Gradients with different numbers of stops fail before they are
// sampled.
bool linear_stays_exact(const Joint& joint) {
    const PropValue &a = joint.before.value, &b = joint.after.value;
    const auto *from = std::get_if<GradientValue>(&a), *to = std::get_if<GradientValue>(&b);
    if (from && to && from->stops.size() != to->stops.size()) return false;
    return interp_key_values(interp::Linear{}, a, b, joint.u, 1) == joint.removed.value;
}

// Values that aren't both paths count as matching, so the test in merge_segments can run for each
// kind that reaches it.
bool paths_match(const PropValue& a, const PropValue& b) {
    const PathValue *from = std::get_if<PathValue>(&a), *to = std::get_if<PathValue>(&b);
    return !from || !to || (from->closed == to->closed && from->points.size() == to->points.size());
}

}  // namespace

MergedInterp merge_segments(ValueKind kind, const Key& before, const Key& removed, const Key& after) {
    Joint joint{before, removed, after, segment_fraction(before.time, after.time, removed.time)};
    if (is<interp::Hold>(before.interp) || kind == ValueKind::Bool || kind == ValueKind::Text) {
        // Exact only if the second segment holds too and the removed key repeats the value: held
        // keys 3, 3, 7 qualify, 3, 5, 7 don't.
        return {interp::Hold{}, is<interp::Hold>(removed.interp) && removed.value == before.value};
    }
    // This comes before the path test, so two linear segments stay linear even between paths of
    // different shape.
    if (is<interp::Linear>(before.interp) && is<interp::Linear>(removed.interp)) {
        return {interp::Linear{}, linear_stays_exact(joint)};
    }
    if (!paths_match(before.value, after.value)) return {interp::Hold{}};
    // The first spring takes over the whole time unchanged, so the result isn't marked exact. A
    // spring in the second segment alone goes on to the switch.
    if (is_spring(before.interp)) return {before.interp};
    switch (kind) {
        case ValueKind::Number:
            return merge_numbers(joint);
        case ValueKind::Color:
            return merge_colours(joint);
        case ValueKind::Path:
            return {interp::Linear{}};
        default:
            return {std::holds_alternative<GradientValue>(after.value) ? Interp(interp::Linear{})
                                                                       : interp::Hold{}};
    }
}

}  // namespace stage
