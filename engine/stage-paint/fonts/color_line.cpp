#include "stage-paint/fonts/color_line.h"

#include <algorithm>
#include <cmath>

namespace stage {

namespace {

constexpr int max_periods = 500;

PaintStop between(const PaintStop& a, const PaintStop& b, double part) {
    const float t = float(part);
    // Mixes straight colours weighted by their alpha, which is the same as mixing premultiplied ones.
    const float alpha = a.a + (b.a - a.a) * t;
    const auto mix = [&](float from, float to) {
        return alpha > 0 ? (from * a.a + (to * b.a - from * a.a) * t) / alpha : 0;
    };
    return {mix(a.r, b.r), mix(a.g, b.g), mix(a.b, b.b), alpha};
}

// The colour at an offset between the first and the last stop.
PaintStop color_at(const std::vector<PaintStop>& stops, double offset) {
    const auto next =
        std::ranges::upper_bound(stops, offset, {}, [](const PaintStop& s) { return double(s.offset); });
    if (next == stops.begin()) return stops.front();
    if (next == stops.end()) return stops.back();
    const PaintStop &a = next[-1], &b = *next;
    return between(a, b, (offset - a.offset) / (b.offset - a.offset));
}

// The stops between two offsets, renumbered so that they run from 0 to 1.
class Spread {
  public:
    Spread(const ColorLine& line, double from, double to) : line_(line), from_(from), to_(to) {
        const double first = line.stops.front().offset, last = line.stops.back().offset;
        if (line.extend == ColorLine::Extend::Pad || !(last > first)) {
            add_period(line.stops, 0, false);
            return;
        }
        const double length = last - first;
        const double begin = std::floor((from - first) / length), end = std::ceil((to - first) / length);
        // Counts separately: far away from 0, adding 1 would change nothing.
        for (int i = 0; i < max_periods && begin + i < end; ++i) {
            const double period = begin + i;
            const bool back =
                line.extend == ColorLine::Extend::Reflect && std::fmod(std::abs(period), 2) == 1;
            add_period(line.stops, period * length, back);
        }
    }
    std::vector<PaintStop> stops;

  private:
    void add_period(const std::vector<PaintStop>& period, double shift, bool back) {
        const double first = period.front().offset, last = period.back().offset;
        const auto place = [&](const PaintStop& s) {
            return (back ? first + last - s.offset : s.offset) + shift;
        };
        const double low = first + shift, high = last + shift;
        const auto edge = [&](double at) {
            add(color_at(period, back ? first + last - (at - shift) : at - shift), at);
        };
        if (low < from_) edge(from_);
        for (size_t i = 0; i < period.size(); ++i) {
            const PaintStop& stop = period[back ? period.size() - 1 - i : i];
            if (const double at = place(stop); at >= from_ && at <= to_) add(stop, at);
        }
        if (high > to_) edge(to_);
    }
    void add(PaintStop stop, double at) {
        stop.offset = float(std::clamp((at - from_) / (to_ - from_), 0.0, 1.0));
        stops.push_back(stop);
    }

    const ColorLine& line_;
    double from_, to_;
};

struct Range {
    double from, to;
    bool empty() const { return !(from < to) || !std::isfinite(to - from); }
};

// The range of the stops, or the whole range to cover if they repeat.
Range needed(const ColorLine& line, const Range& covered) {
    if (line.extend != ColorLine::Extend::Pad) return covered;
    const double first = line.stops.front().offset, last = line.stops.back().offset;
    return first < last ? Range{first, last} : Range{first - 0.5, first + 0.5};
}

// A single colour, or a line without length.
bool is_plain(const ColorLine& line) {
    return line.stops.size() == 1;
}
Rgba plain_color(const PaintStop& stop) {
    return {stop.r, stop.g, stop.b, stop.a};
}

}  // namespace

std::optional<ShapeBrush> linear_brush(const ColorLine& line, Point p0, Point p1, Point p2,
                                       const GradientArea& area) {
    if (line.stops.empty()) return {};
    if (is_plain(line)) return plain_color(line.stops[0]);
    // Colours are constant parallel to the line from p0 to p2, so the end is p1 moved in that direction.
    const Point along = p1 - p0, same = p2 - p0, across{same.y, -same.x};
    const double size = dot(across, across);
    if (!(size > 0) || cross(along, same) == 0) return {};
    const Point whole = across * (dot(along, across) / size);
    const double length = dot(whole, whole);
    Range covered{INFINITY, -INFINITY};
    for (const Point corner : {area.min, {area.max.x, area.min.y}, area.max, {area.min.x, area.max.y}}) {
        const double offset = dot(corner - p0, whole) / length;
        covered = {std::min(covered.from, offset), std::max(covered.to, offset)};
    }
    const Range range = needed(line, covered);
    if (range.empty()) return {};
    return LinearBrush{Spread(line, range.from, range.to).stops, p0 + whole * range.from,
                       p0 + whole * range.to};
}

std::optional<ShapeBrush> radial_brush(const ColorLine& line, Point c0, double r0, Point c1, double r1,
                                       const GradientArea& area) {
    if (line.stops.empty()) return {};
    if (is_plain(line)) return plain_color(line.stops[0]);
    if (r0 == r1) return {};  // a tube, which brushes can't paint
    ColorLine grown = line;
    if (r1 < r0) {  // the circle at offset 1 should be the larger one
        std::swap(c0, c1);
        std::swap(r0, r1);
        std::ranges::reverse(grown.stops);
        for (PaintStop& stop : grown.stops) stop.offset = 1 - stop.offset;
    }
    // The circles grow from a single point, the focus.
    const double start = -r0 / (r1 - r0);
    const Point focus = c0 + (c1 - c0) * start;
    const double reach =
        std::max({distance(focus, area.min), distance(focus, area.max),
                  distance(focus, {area.min.x, area.max.y}), distance(focus, {area.max.x, area.min.y})});
    const double slowest = (r1 - r0) - distance(c0, c1);  // how fast the near side grows
    Range range = needed(grown, {start, start + reach / std::max(slowest, (r1 - r0) / 100)});
    range.from = start;
    if (range.empty()) return {};
    const Point centre = c0 + (c1 - c0) * range.to;
    const double radius = r0 + (r1 - r0) * range.to;
    // If neither circle contains the other, there is no inside to paint, so the focus moves to the border.
    const Point aside = focus - centre;
    const double most = radius * 0.999, far = length(aside);
    return RadialBrush{Spread(grown, range.from, range.to).stops, centre,
                       far > most ? centre + aside * (most / far) : focus, radius};
}

std::optional<ShapeBrush> sweep_brush(const ColorLine& line, Point centre, double start, double end) {
    if (line.stops.empty()) return {};
    if (is_plain(line)) return plain_color(line.stops[0]);
    if (start == end && line.extend != ColorLine::Extend::Pad) return {};
    ColorLine turned = line;
    if (end < start) {
        std::swap(start, end);
        std::ranges::reverse(turned.stops);
        for (PaintStop& stop : turned.stops) stop.offset = 1 - stop.offset;
    }
    const double length = std::max(end - start, 1e-6);
    return ConicBrush{Spread(turned, -start / length, (1 - start) / length).stops, centre, 0};
}

}  // namespace stage
