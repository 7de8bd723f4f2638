/*
 * Measures subpaths and cuts stretches out of them by length. The running sums in `ends` let a cut
 * find its first segment by binary search and turn lengths into curve parameters segment by
 * segment. The walk splits one path at a time and measures each subpath only when it is asked for.
 */
#include "stage-shape/ops/subpath_walk.h"

#include <algorithm>

namespace stage {

namespace {

constexpr double length_accuracy = 0.001;
constexpr double least_parameter = 1e-12;  // anything shorter has no direction

}  // namespace

MeasuredSubpath measure_subpath(PathView subpath, double accuracy) {
    MeasuredSubpath measured{subpath, {}, {}, 0};
    for (const PathSegment& segment : segments(subpath)) {
        measured.segments.emplace_back(segment, accuracy);
        measured.length += measured.segments.back().length();
        measured.ends.push_back(measured.length);
    }
    return measured;
}

void cut_path_range(const MeasuredSubpath& subpath, double from, double to, Path& out) {
    // Skips segments that end at or before the start: with ends at 10 and 20, a cut from 10 begins
    // in the second segment.
    const auto first = std::upper_bound(subpath.ends.begin(), subpath.ends.end(), std::max(from, 0.0));
    bool started = false;
    for (size_t i = size_t(first - subpath.ends.begin()); i < subpath.segments.size(); ++i) {
        const MeasuredSegment& segment = subpath.segments[i];
        const double begin = i == 0 ? 0 : subpath.ends[i - 1];
        if (begin >= to) break;
        const double t0 = segment.parameter_at(from - begin);
        // A segment that is covered to its end gets exactly 1, so rounding can't leave a gap
        // before the next piece.
        const double t1 = to >= subpath.ends[i] ? 1 : segment.parameter_at(to - begin);
        if (t1 - t0 <= least_parameter) continue;
        const PathSegment piece = sub_segment(segment.segment(), t0, t1);
        if (!started) out.move_to(piece.start());
        append_segment(out, piece);
        started = true;
    }
}

std::optional<MeasuredSubpath> next_subpath_with_length(SubpathWalk& walk) {
    while (walk.subpaths.empty()) {
        if (walk.paths.empty()) return {};
        walk.subpaths = split_subpaths(walk.paths.front());
        // Reversed so that taking from the back yields the subpaths in their original order.
        std::reverse(walk.subpaths.begin(), walk.subpaths.end());
        walk.paths = walk.paths.subspan(1);
    }
    const PathView next = walk.subpaths.back();
    walk.subpaths.pop_back();
    return measure_subpath(next, length_accuracy);
}

}  // namespace stage
