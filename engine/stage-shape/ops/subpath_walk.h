// The subpaths of many paths with their lengths.
#pragma once

#include <optional>

#include "curve/measure.h"

namespace stage {

struct MeasuredSubpath {
    PathView path;
    std::vector<MeasuredSegment> segments;  // closing line included
    std::vector<double> ends;               // the length up to the end of each segment
    double length = 0;
};
MeasuredSubpath measure_subpath(PathView subpath, double accuracy);

// Appends the part between two lengths as an open subpath, or nothing where it is empty.
void cut_path_range(const MeasuredSubpath& subpath, double from, double to, Path& out);

// Over paths that someone else keeps alive.
struct SubpathWalk {
    std::span<const Path> paths;
    std::vector<PathView> subpaths;  // of the current path, the next one last
};

// Nothing after the last one.
std::optional<MeasuredSubpath> next_subpath_with_length(SubpathWalk& walk);

}  // namespace stage
