// Goes through the subpaths of several paths, with their lengths.
#pragma once

#include <optional>

#include "curve/measure.h"

namespace stage {

struct MeasuredSubpath {
    PathView path;
    std::vector<MeasuredSegment> segments;  // including the closing line
    std::vector<double> ends;               // the length up to the end of each segment
    double length = 0;
};
MeasuredSubpath measure_subpath(PathView subpath, double accuracy);

// Appends the part between two lengths as an open subpath, or nothing if it is empty.
void cut_path_range(const MeasuredSubpath& subpath, double from, double to, Path& out);

// The paths must stay in memory.
struct SubpathWalk {
    std::span<const Path> paths;
    std::vector<PathView> subpaths;  // of the current path, with the next one last
};

// Returns nothing after the last one.
std::optional<MeasuredSubpath> next_subpath_with_length(SubpathWalk& walk);

}  // namespace stage
