#include "stage-shape/ops/subpath_walk.h"

#include <algorithm>

namespace stage {

namespace {

constexpr double length_accuracy = 0.001;

}  // namespace

std::optional<MeasuredSubpath> next_subpath_with_length(SubpathWalk& walk) {
    while (walk.subpaths.empty()) {
        if (walk.paths.empty()) return {};
        walk.subpaths = split_subpaths(walk.paths.front());
        std::reverse(walk.subpaths.begin(), walk.subpaths.end());
        walk.paths = walk.paths.subspan(1);
    }
    MeasuredSubpath next{walk.subpaths.back(), {}, 0};
    walk.subpaths.pop_back();
    for (const PathSegment& segment : segments(next.path)) {
        next.segments.emplace_back(segment, length_accuracy);
        next.length += next.segments.back().length();
    }
    return next;
}

}  // namespace stage
