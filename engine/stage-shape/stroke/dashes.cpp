#include "stage-shape/stroke/dashes.h"

#include <algorithm>
#include <numeric>

#include "stage-shape/ops/corners.h"
#include "stage-shape/stroke/outline.h"

namespace stage {

// ---- Anchors

namespace {

constexpr double same_place = 1e-9;  // two lengths this close are the same

double length_up_to(const MeasuredSubpath& subpath, size_t segment, double t) {
    const double before = segment == 0 ? 0 : subpath.ends[segment - 1];
    return before + arc_length(sub_segment(subpath.segments[segment].segment(), 0, t), 1e-6);
}

double nearest_length(const MeasuredSubpath& subpath, Point to) {
    constexpr double clearly_nearer = 1e-12;
    double best = std::numeric_limits<double>::infinity(), length = 0;
    for (size_t i = 0; i < subpath.segments.size(); ++i) {
        const NearestPoint nearest = nearest_point(subpath.segments[i].segment(), to);
        if (!(nearest.distance_squared < best - clearly_nearer)) continue;
        best = nearest.distance_squared;
        length = length_up_to(subpath, i, nearest.t);
    }
    return length;
}

bool is_smooth(const MeasuredSegment& before, const MeasuredSegment& after) {
    return dot(segment_tangent(before.segment(), 1), segment_tangent(after.segment(), 0)) > 0.999999;
}

// The ends of all segments. But curves that lead smoothly from one straight side to the next count as one
// corner, placed at their middle.
std::vector<double> corner_lengths(const MeasuredSubpath& subpath) {
    std::vector<size_t> sides;  // without sides of length 0
    for (size_t i = 0; i < subpath.segments.size(); ++i)
        if (subpath.segments[i].length() > 0) sides.push_back(i);
    const size_t count = sides.size();
    const bool closed = subpath.path.closed();
    const auto segment = [&](size_t i) -> const MeasuredSegment& {
        return subpath.segments[sides[i % count]];
    };
    const auto begin = [&](size_t i) {  // where a side begins, counting on past the start
        const size_t at = sides[i % count];
        return (at == 0 ? 0 : subpath.ends[at - 1]) + (i >= count ? subpath.length : 0);
    };

    std::vector<double> anchors;
    std::vector<bool> rounded(count + 1);  // for the start of each side and the end of the last one
    for (size_t i = 0; i < count; ++i) {
        if (!corner_is_straight(segment(i).segment())) continue;
        size_t next = i + 1;
        const size_t last = closed ? i + count : count - 1;
        while (next <= last && is_smooth(segment(next - 1), segment(next)) &&
               !corner_is_straight(segment(next).segment()))
            ++next;
        if (next == i + 1 || next > last || !is_smooth(segment(next - 1), segment(next))) continue;
        for (size_t side = i + 1; side <= next; ++side) rounded[side % count] = true;
        anchors.push_back(std::fmod((begin(i + 1) + begin(next)) / 2, subpath.length));
    }
    for (size_t i = 0; i < count; ++i)
        if (!rounded[i]) anchors.push_back(begin(i));
    if (!closed) anchors.push_back(subpath.length);
    return anchors;
}

}  // namespace

std::vector<double> find_dash_anchors(const MeasuredSubpath& subpath, const PathSource* single_source) {
    std::vector<double> anchors;
    if (const auto* rect = single_source ? std::get_if<source::Rect>(&single_source->geometry) : nullptr) {
        const Point half{rect->width / 2, rect->height / 2};
        for (const Point corner : {Point{-1, -1}, Point{1, -1}, Point{1, 1}, Point{-1, 1}})
            anchors.push_back(nearest_length(
                subpath,
                single_source->transform * (rect->center + Point{half.x * corner.x, half.y * corner.y})));
    } else {
        anchors = corner_lengths(subpath);
    }
    std::ranges::sort(anchors);
    if (subpath.path.closed() && anchors.size() > 1 &&
        anchors.back() >= anchors.front() + subpath.length - same_place)
        anchors.pop_back();
    if (anchors.empty()) anchors.push_back(0);
    return anchors;
}

// ---- Dashes

namespace {

// The length given to dashes without one, so that their caps know which way the path runs.
constexpr double dot_length = 1e-6;

// The pattern, laid along part of a subpath.
struct DashSpan {
    double from, to;
    double scale, begin;  // of the pattern's first entry
};

class DashWalk {
  public:
    DashWalk(const StrokeStyle& style, uint64_t& total) : pattern_(style.dashes), total_(total) {
        if (pattern_.size() % 2) pattern_.insert(pattern_.end(), style.dashes.begin(), style.dashes.end());
        period_ = std::accumulate(pattern_.begin(), pattern_.end(), 0.0);
        phase_ = std::fmod(style.dash_offset, period_);
        if (phase_ < 0) phase_ += period_;
    }

    DashSpan whole(double length) const { return {0, length, 1, -phase_}; }
    // If the pattern isn't shifted, both ends lie in the middle of a dash.
    DashSpan fitted(double from, double to) const {
        const double periods = std::max(std::round((to - from) / period_), 1.0);
        const double scale = (to - from) / (period_ * periods);
        return {from, to, scale, from - scale * (phase_ + pattern_[0] / 2)};
    }

    Result<void, ShapeError> lay(const DashSpan& span) {
        // Counts whole periods, so that rounding errors don't add up and tiny lengths can't stop the loop.
        for (double period = 0;; ++period) {
            double offset = 0;
            for (size_t i = 0; i < pattern_.size(); i += 2) {
                const double from = span.begin + span.scale * (period * period_ + offset);
                if (from >= span.to) return {};
                const double to = from + std::max(span.scale * pattern_[i], dot_length);
                if (to > span.from) TRY(add({std::max(from, span.from), std::min(to, span.to)}));
                offset += pattern_[i] + pattern_[i + 1];
            }
        }
    }

    std::vector<Stretch> take(double length, bool closed) {
        // A dash across the start of a closed subpath stays in one piece.
        if (closed && dashes_.size() > 1 && continues(dashes_.back(), dashes_.front(), length)) {
            dashes_.back().to = dashes_.front().to + length;
            dashes_.erase(dashes_.begin());
        }
        return std::move(dashes_);
    }

  private:
    static bool continues(const Stretch& before, const Stretch& after, double length) {
        return std::abs(before.to - length - after.from) <= same_place;
    }

    Result<void, ShapeError> add(const Stretch& dash) {
        if (++total_ > max_dash_piece_total) return fail("전체 점선 조각 수 초과");
        if (!dashes_.empty() && continues(dashes_.back(), dash, 0))
            dashes_.back().to = dash.to;
        else
            dashes_.push_back(dash);
        return {};
    }

    std::vector<double> pattern_;
    uint64_t& total_;
    double period_ = 0, phase_ = 0;
    std::vector<Stretch> dashes_;
};

}  // namespace

Result<std::vector<Stretch>, ShapeError> lay_dashes(const StrokeStyle& style, double length, bool closed,
                                                    std::span<const double> anchors, uint64_t& total) {
    DashWalk walk(style, total);
    if (anchors.empty()) TRY(walk.lay(walk.whole(length)));
    for (size_t i = 0; i < anchors.size(); ++i) {
        const bool last = i + 1 == anchors.size();
        if (last && !closed) break;
        const double from = anchors[i], to = last ? anchors[0] + length : anchors[i + 1];
        if (to - from > same_place) TRY(walk.lay(walk.fitted(from, to)));
    }
    return walk.take(length, closed);
}

}  // namespace stage
