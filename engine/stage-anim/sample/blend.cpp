/*
 * Computes what lies between the values of two keys. interp_key_values() first settles the ends of
 * the segment, held keys and values of different kinds, then chooses a method by kind. Numbers may
 * follow a curve of their own, while colours, paths and gradients are blended by the eased
 * progress. Gradients with different numbers of stops are first brought to common offsets, so that
 * their stops can be paired by index.
 */
#include "stage-anim/sample/blend.h"

#include <algorithm>

#include "stage-anim/curve/bezier_time.h"

namespace stage {
namespace {

PathValue blend_paths(const PathValue& a, const PathValue& b, double p) {
    auto point = [p](Point from, Point to) { return Point{blend(from.x, to.x, p), blend(from.y, to.y, p)}; };
    // Points are paired by index and the surplus of the longer path is dropped. Whether the path
    // is closed comes from a alone.
    PathValue path{a.closed, std::vector<PathPoint>(std::min(a.points.size(), b.points.size()))};
    for (size_t i = 0; i < path.points.size(); ++i) {
        const PathPoint &from = a.points[i], &to = b.points[i];
        path.points[i] = {point(from.pos, to.pos), point(from.handle_in, to.handle_in),
                          point(from.handle_out, to.handle_out)};
    }
    return path;
}

// Skips the stops up to an offset and returns how many there were. Also skips broken offsets, or the caller
// would loop for ever.
size_t pass_offset(std::span<const GradientStop> stops, size_t& at, double offset) {
    size_t begin = at;
    while (at < stops.size() && !(stops[at].offset > offset)) ++at;
    return at - begin;
}

// The offsets of both lists, each repeated as often as in the list that has more of it.
std::vector<double> common_offsets(std::span<const GradientStop> a, std::span<const GradientStop> b) {
    std::vector<double> offsets;
    offsets.reserve(a.size() + b.size());
    size_t i = 0, j = 0;
    // Merges the lists by taking the smaller next offset and passing its copies in both. Offsets
    // 0, 0.5, 0.5, 1 and 0, 1 give 0, 0.5, 0.5, 1: at 0.5 the counts are 2 and 0, and the larger
    // one decides. Keeping both copies preserves a hard edge between two colours.
    while (i < a.size() || j < b.size()) {
        // Tests for the end of each list before reading from it.
        bool from_a = j == b.size() || (i < a.size() && a[i].offset <= b[j].offset);
        double offset = from_a ? a[i].offset : b[j].offset;
        size_t in_a = pass_offset(a, i, offset), in_b = pass_offset(b, j, offset);
        offsets.insert(offsets.end(), std::max(in_a, in_b), offset);
    }
    return offsets;
}

// Colours between two stops blend premultiplied, so that a transparent stop doesn't tint its neighbour.
Rgba color_between(const GradientStop& a, const GradientStop& b, double offset) {
    double w = (offset - a.offset) / (b.offset - a.offset);
    double alpha = blend(a.color.a, b.color.a, w);
    // Avoids a division by zero below: without alpha there is no colour to recover.
    if (alpha <= 0) return {0, 0, 0, 0};
    auto component = [&](float from, float to) {
        // Halfway from opaque red to transparent blue, alpha is 0.5. Red becomes 1 * 1 * 0.5 / 0.5
        // = 1 and blue 0, so the result is pure red at half alpha.
        return float(blend(double(from) * a.color.a, double(to) * b.color.a, w) / alpha);
    };
    return {component(a.color.r, b.color.r), component(a.color.g, b.color.g), component(a.color.b, b.color.b),
            float(alpha)};
}

}  // namespace

Rgba blend(Rgba a, Rgba b, double p) {
    auto component = [p](float from, float to) { return float(blend(double(from), double(to), p)); };
    return {component(a.r, b.r), component(a.g, b.g), component(a.b, b.b), component(a.a, b.a)};
}

double interp_numbers(const Easing& easing, double a, double b, double u) {
    if (easing.kind != Easing::Kind::ValueCurve) return blend(a, b, ease_progress(easing, u));
    const auto& [kind, ease, x1, dv1, x2, dv2] = easing;
    // Finds the curve parameter s for the time u, then evaluates a cubic Bezier with the values a,
    // a + dv1, b + dv2 and b. For a = 0, b = 10, no offsets and s = 0.5 this is 3 * 10 * 0.5 *
    // 0.25 + 10 * 0.125 = 5.
    double s = solve_bezier_x(x1, x2, u), r = 1 - s;
    return a * r * r * r + 3 * (a + dv1) * r * r * s + 3 * (b + dv2) * r * s * s + b * s * s * s;
}

PropValue interp_key_values(const Easing& easing, const PropValue& a, const PropValue& b, double u) {
    // Written as a negation so that a NaN also returns a. A Hold is tested before the end of the
    // segment, so it returns a even for u = 1.
    if (!(u > 0) || easing.kind == Easing::Kind::Hold) return a;
    if (u >= 1) return b;
    // The std::get calls below would throw if b held another type.
    if (a.index() != b.index()) return a;
    switch (value_kind(a)) {
        case ValueKind::Number:
            return interp_numbers(easing, std::get<double>(a), std::get<double>(b), u);
        case ValueKind::Color:
            return blend(std::get<Rgba>(a), std::get<Rgba>(b), ease_progress(easing, u));
        case ValueKind::Path:
            return blend_paths(std::get<PathValue>(a), std::get<PathValue>(b), ease_progress(easing, u));
        case ValueKind::Gradient:
            return GradientValue{interp_gradient(std::get<GradientValue>(a).stops,
                                                 std::get<GradientValue>(b).stops, ease_progress(easing, u))};
        // These have no values in between, so a stays until u reaches 1.
        case ValueKind::Bool:
        case ValueKind::Text:
            break;
    }
    return a;
}

PropValue interp_key_values(const Interp& interp, const PropValue& a, const PropValue& b, double u,
                            double duration) {
    return interp_key_values(make_easing(interp, duration), a, b, u);
}

Stops interp_gradient(std::span<const GradientStop> a, std::span<const GradientStop> b, double p) {
    Stops even_a, even_b;
    // Lists of equal size keep their own offsets, so stops move from one place to the other
    // instead of being resampled.
    if (a.size() != b.size()) {
        std::vector<double> offsets = common_offsets(a, b);
        // The spans now refer to the local vectors, which must live until the loop below is done.
        a = even_a = resample_stops(a, offsets);
        b = even_b = resample_stops(b, offsets);
    }
    Stops stops(a.size());
    double previous = 0;
    for (size_t i = 0; i < stops.size(); ++i) {
        // Moving offsets can cross each other: none may fall behind the one before it.
        previous = std::max(previous, std::clamp(blend(a[i].offset, b[i].offset, p), 0.0, 1.0));
        stops[i] = {previous, blend(a[i].color, b[i].color, p)};
    }
    return stops;
}

Stops resample_stops(std::span<const GradientStop> stops, std::span<const double> offsets) {
    Stops result;
    result.reserve(offsets.size());
    size_t begin = 0, end = 0;  // the stops exactly at the offset
    size_t copy = 0;            // how often the same offset came before
    for (size_t i = 0; i < offsets.size(); ++i) {
        double offset = offsets[i];
        // Counts repeats of an offset. The range from begin to end is searched only for the first
        // of them and then reused. The search never goes back, which is why the offsets must
        // ascend.
        copy = i > 0 && offset == offsets[i - 1] ? copy + 1 : 0;
        if (copy == 0) {
            while (end < stops.size() && stops[end].offset < offset) ++end;
            begin = end;
            while (end < stops.size() && stops[end].offset <= offset) ++end;
        }
        Rgba color{0, 0, 0, 0};
        if (begin < end) {
            // Equal offsets take the matching stops in turn, and the last one repeats if they run
            // out. Red and blue both at 0.5, asked for three times, give red, blue, blue.
            color = stops[std::min(begin + copy, end - 1)].color;
        } else if (stops.empty()) {
            color = {0, 0, 0, 0};
        } else if (end == 0) {
            // Before the first stop and after the last, the nearest colour continues.
            color = stops.front().color;
        } else if (end == stops.size()) {
            color = stops.back().color;
        } else {
            color = color_between(stops[end - 1], stops[end], offset);
        }
        result.push_back({offset, color});
    }
    return result;
}

}  // namespace stage
