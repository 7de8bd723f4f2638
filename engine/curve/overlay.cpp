/*
 * Computes regions with the Clipper library, which works on integers. Paths are first flattened
 * into closed contours; these are rounded to a grid fitted to both inputs, combined, and scaled
 * back. If the library fails, the same work is repeated on a coarser grid. The path functions wrap
 * the contour functions and pass on errors from flattening.
 */
#include "curve/overlay.h"

#include <algorithm>
#include <polyclipping/clipper.hpp>

#include "curve/measure.h"

namespace stage {

namespace {

// The library counts in integers. Up to 2^30 it can use 64-bit products, which are several times faster.
// Everything is centred on 0, and the scale is a power of two, so that round numbers stay round.
constexpr int grid_bits = 29;
// The library fails on a few rare crossings, which go away on a coarser grid.
constexpr int coarsest_grid_bits = 23;

// Maps the box to integers of at most 2^bits on either side of 0.
struct Grid {
    Point centre;
    double scale = 1;

    Grid(const Box& box, int bits) {
        if (box.empty()) return;
        centre = box.centre();
        const double half = std::max(box.width(), box.height()) / 2;
        // For a box 10 wide, `half` is 5 and its logarithm rounds up to 3, so 29 bits give a scale
        // of 2^26 and 5 becomes 335544320, below 2^29. A single point has no size and keeps the
        // scale 1.
        if (half > 0) scale = std::exp2(bits - std::ceil(std::log2(half)));
    }
    ClipperLib::IntPoint to_grid(Point p) const {
        return {std::llround((p.x - centre.x) * scale), std::llround((p.y - centre.y) * scale)};
    }
    Point from_grid(const ClipperLib::IntPoint& p) const {
        return {double(p.X) / scale + centre.x, double(p.Y) / scale + centre.y};
    }
};

Box box_of(const Polylines& contours) {
    Box box;
    for (const Point& p : contours.points) box.add(p);
    return box;
}

void add_contours(ClipperLib::Clipper& clipper, const Polylines& contours, ClipperLib::PolyType role,
                  const Grid& grid) {
    ClipperLib::Path path;
    for (size_t i = 0; i < contours.size(); ++i) {
        path.clear();
        for (const Point& p : contours[i]) path.push_back(grid.to_grid(p));
        clipper.AddPath(path, role, true);
    }
}

ClipperLib::PolyFillType fill_type(FillRule rule) {
    // Indexed by the number of the rule, so the order must match FillRule.
    constexpr ClipperLib::PolyFillType types[] = {ClipperLib::pftNonZero, ClipperLib::pftEvenOdd,
                                                  ClipperLib::pftPositive};
    return types[int(rule)];
}

// An exception and a refusal by Execute both come back as false, which makes run_overlay try the
// next grid.
bool try_overlay(const Polylines& a, const Polylines& b, ClipperLib::ClipType how, FillRule rule,
                 const Grid& grid, ClipperLib::Paths& region) try {
    ClipperLib::Clipper clipper;
    add_contours(clipper, a, ClipperLib::ptSubject, grid);
    add_contours(clipper, b, ClipperLib::ptClip, grid);
    return clipper.Execute(how, region, fill_type(rule), fill_type(rule));
} catch (const ClipperLib::clipperException&) {
    return false;
}

Polylines run_overlay(const Polylines& a, const Polylines& b, ClipperLib::ClipType how, FillRule rule) {
    Box box = box_of(a);
    // An empty box has infinite corners. Adding it would stretch the whole box to infinity, and
    // the check below would then return nothing.
    if (!b.empty()) box.add(box_of(b));
    Polylines result;
    if (!is_finite(box.min) || !is_finite(box.max)) return result;
    // Tries 29, 27, 25 and 23 bits, each grid four times coarser than the last. `region` is new in
    // each round, so nothing is left over from a failed one. If no grid works, the result stays
    // empty.
    for (int bits = grid_bits; bits >= coarsest_grid_bits; bits -= 2) {
        const Grid grid(box, bits);
        ClipperLib::Paths region;
        if (!try_overlay(a, b, how, rule, grid, region)) continue;
        for (const ClipperLib::Path& contour : region) {
            for (const ClipperLib::IntPoint& p : contour) result.points.push_back(grid.from_grid(p));
            result.end_line(true);
        }
        break;
    }
    return result;
}

}  // namespace

Result<Polylines, std::string_view> path_to_contours(PathView path, double tolerance) {
    Polylines contours;
    for (const PathView& subpath : split_subpaths(path)) {
        // An error in one subpath ends the function, and the contours gathered so far are dropped.
        const std::vector<Point> points = TRY(flatten_path_checked(subpath, tolerance));
        if (points.size() >= 3) contours.append(points, true);
    }
    return contours;
}

Path contours_to_path(const Polylines& contours) {
    return polylines_to_path(contours);
}

Polylines overlay_contours(const Polylines& contours, FillRule rule) {
    // A union with nothing resolves the overlaps within the contours themselves.
    return run_overlay(contours, {}, ClipperLib::ctUnion, rule);
}

Polylines overlay_contours(const Polylines& a, const Polylines& b, OverlayRule how, FillRule rule) {
    // Indexed by the number of the rule, so the order must match OverlayRule.
    constexpr ClipperLib::ClipType types[] = {ClipperLib::ctIntersection, ClipperLib::ctUnion,
                                              ClipperLib::ctDifference, ClipperLib::ctXor};
    return run_overlay(a, b, types[int(how)], rule);
}

Result<Path, std::string_view> simplify_path(PathView path, FillRule rule, double tolerance) {
    return contours_to_path(overlay_contours(TRY(path_to_contours(path, tolerance)), rule));
}

Result<Path, std::string_view> boolean_paths(PathView a, PathView b, OverlayRule how, FillRule rule,
                                             double tolerance) {
    // `a` is flattened first, so its error is the one returned if both paths fail.
    const Polylines first = TRY(path_to_contours(a, tolerance)), second = TRY(path_to_contours(b, tolerance));
    return contours_to_path(overlay_contours(first, second, how, rule));
}

}  // namespace stage
