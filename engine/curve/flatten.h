// Turns curves into lines, and sets the limits for every path that the engine handles.
#pragma once

#include <string_view>

#include "base/result.h"
#include "curve/segment.h"

namespace stage {

// Many polylines in one block of memory. If cleared and reused, it allocates nothing.
struct Polylines {
    struct Line {
        size_t begin = 0, end = 0;  // its points
        bool closed = false;        // the last point is joined to the first, which isn't repeated
    };
    std::vector<Point> points;
    std::vector<Line> lines;

    std::span<const Point> operator[](size_t i) const {
        return std::span(points).subspan(lines[i].begin, lines[i].end - lines[i].begin);
    }
    size_t size() const { return lines.size(); }
    bool empty() const { return lines.empty(); }
    void clear() {
        points.clear();
        lines.clear();
    }
    // Ends a polyline with all points added since the last one. Without points, none is added.
    void end_line(bool closed) {
        const size_t begin = lines.empty() ? 0 : lines.back().end;
        if (points.size() > begin) lines.push_back({begin, points.size(), closed});
    }
    void append(std::span<const Point> line, bool closed) {
        points.insert(points.end(), line.begin(), line.end());
        end_line(closed);
    }
};

// Appends a polyline for each subpath of the transformed path. No point of a curve is farther than
// `tolerance` from its line, measured after the transform. Subpaths that draw nothing are left out.
void flatten_path(PathView path, const Affine& transform, double tolerance, Polylines& out);

// Appends the lines of a segment, without its start.
void flatten_segment(const PathSegment& segment, double tolerance, std::vector<Point>& out);

// Writes each polyline as a Move, then lines, and a Close if it is closed.
Path polylines_to_path(const Polylines& lines);

// --- Limits. Errors are fixed texts for users; the caller wraps them in its own error type.

constexpr double flatten_tolerance = 0.08;  // in output pixels
constexpr double max_magnification = 65536;
constexpr size_t max_path_elements = 1'000'000;  // so that a single shape can't take all memory
constexpr size_t max_flat_points = 1'000'000;    // in one subpath
constexpr double max_coordinate = 1e8;

// The tolerance for a path drawn with this transform, in the path's own units. `scale` is that of the output.
Result<double, std::string_view> flatten_tolerance_for_transform(const Affine& transform, double scale);

Result<void, std::string_view> check_path_limits(PathView path);

// The points of a single subpath (see split_subpaths), with no two neighbours equal. Takes longer than
// flatten_path to find fewer lines, for use in polygon operations.
Result<std::vector<Point>, std::string_view> flatten_path_checked(PathView subpath, double tolerance);

}  // namespace stage
