// Curves as lines, and the limits of every path that the engine handles.
#pragma once

#include <string_view>

#include "base/result.h"
#include "curve/segment.h"

namespace stage {

// Many polylines in one block of memory. Clear and reuse it: it then allocates nothing.
struct Polylines {
    struct Line {
        size_t begin = 0, end = 0;  // of its points
        bool closed = false;        // the last point connects to the first, which isn't repeated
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
    // Ends the polyline that holds all points added since the last one. Without points it adds none.
    void end_line(bool closed) {
        const size_t begin = lines.empty() ? 0 : lines.back().end;
        if (points.size() > begin) lines.push_back({begin, points.size(), closed});
    }
    void append(std::span<const Point> line, bool closed) {
        points.insert(points.end(), line.begin(), line.end());
        end_line(closed);
    }
};

// Appends one polyline for each subpath of the transformed path. No point of a curve is farther than
// `tolerance`, measured after the transform, from its line. Subpaths that draw nothing are left out.
void flatten_path(PathView path, const Affine& transform, double tolerance, Polylines& out);

// Appends the lines of one segment without its start.
void flatten_segment(const PathSegment& segment, double tolerance, std::vector<Point>& out);

// Moves to the first point of each polyline, then lines, and a Close where it is closed.
Path polylines_to_path(const Polylines& lines);

// --- Limits. An error is the fixed text for users; the caller wraps it in its own error.

constexpr double flatten_tolerance = 0.08;  // in output pixels
constexpr double max_magnification = 65536;
constexpr size_t max_path_elements = 1'000'000;
constexpr size_t max_flat_points = 1'000'000;  // of one subpath
constexpr double max_coordinate = 1e8;

// For a path that is drawn under this transform, in the path's own units. `scale` is that of the output.
Result<double, std::string_view> flatten_tolerance_for_transform(const Affine& transform, double scale);

Result<void, std::string_view> check_path_limits(PathView path);

// The points of one subpath (see split_subpaths), no two neighbours equal. It takes more time than
// flatten_path to get by with fewer lines: for what goes on to polygon operations.
Result<std::vector<Point>, std::string_view> flatten_path_checked(PathView subpath, double tolerance);

}  // namespace stage
