// The subpaths of many paths with their lengths.
#pragma once

#include <optional>

#include "curve/measure.h"

namespace stage {

struct MeasuredSubpath {
    PathView path;
    std::vector<MeasuredSegment> segments;  // closing line included
    double length = 0;
};

// Over paths that someone else keeps alive.
struct SubpathWalk {
    std::span<const Path> paths;
    std::vector<PathView> subpaths;  // of the current path, the next one last
};

// Nothing after the last one.
std::optional<MeasuredSubpath> next_subpath_with_length(SubpathWalk& walk);

}  // namespace stage
