/*
 * Copies a path and keeps its curves only near the visible area. The segments of each subpath are
 * taken in order: a curve out of reach becomes one straight line, a small one is copied, and a
 * large one is halved and both halves are tried again.
 */
#include "stage-paint/raster/near.h"

#include "curve/measure.h"

namespace stage::raster {

namespace {

constexpr double small = 4096;  // pixels: not worth splitting further
constexpr int max_splits = 60;

struct Near {
    const Affine& to_pixels;
    stage::Box seen;  // including the reach around it
    Path path;

    void add(const PathSegment& segment, int splits) {
        stage::Box box;
        // A curve stays within the hull of its control points, so their box can't miss a part that
        // is visible.
        for (int i = 0; i <= verb_points(segment.verb); ++i) box.add(to_pixels * segment.p[i]);
        const bool far = box.max.x < seen.min.x || box.max.y < seen.min.y || box.min.x > seen.max.x ||
                         box.min.y > seen.max.y;
        if (far || segment.verb == Verb::Line) {
            // Even a far curve keeps its end point, so the next segment starts in the right place.
            path.line_to(segment.end());
        } else if (std::max(box.width(), box.height()) < small || splits == max_splits) {
            append_segment(path, segment);
        } else {
            add(sub_segment(segment, 0, 0.5), splits + 1);
            add(sub_segment(segment, 0.5, 1), splits + 1);
        }
    }
};

}  // namespace

Path near_part(PathView path, const Affine& to_pixels, const Box& visible, double reach) {
    const Point min{visible.left - reach, visible.top - reach};
    const Point max{visible.right + reach, visible.bottom + reach};
    Near near{to_pixels, {min, max}, {}};
    for (const PathView subpath : split_subpaths(path)) {
        near.path.move_to(subpath.points[0]);
        for (const PathSegment& segment : segments(subpath)) near.add(segment, 0);
        if (subpath.closed()) near.path.close();
    }
    return std::move(near.path);
}

}  // namespace stage::raster
