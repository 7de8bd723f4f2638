/*
 * Works on paths as two parallel lists, verbs and points, that are read and extended in step.
 * Splitting gives views that are cut at each Move and copy no points; reversing builds on it,
 * gathers the segments up to a Close or the end of a subpath, and writes them out backwards. The
 * views look into the caller's lists, so they hold only as long as those stay alive and unchanged.
 */
#include "curve/path.h"

#include "curve/segment.h"

namespace stage {

void Path::append(const Path& other) {
    append(PathView(other));
}

// `other` must not be a view of this path: the insertion could move the lists while they are being
// read.
void Path::append(PathView other) {
    verbs.insert(verbs.end(), other.verbs.begin(), other.verbs.end());
    points.insert(points.end(), other.points.begin(), other.points.end());
}

void Path::transform(const Affine& by) {
    for (Point& p : points) p = by * p;
}

std::vector<PathView> split_subpaths(PathView path) {
    std::vector<PathView> subpaths;
    size_t verb = 0, point = 0, next_point = 0;
    for (size_t i = 0; i < path.verbs.size(); ++i) {
        // The Move that opens the current piece must not cut off an empty one, hence i > verb. For
        // Move Line Move Line the cut comes at i = 2 with next_point = 2, so the first view gets
        // points 0 and 1.
        if (path.verbs[i] == Verb::Move && i > verb) {
            subpaths.emplace_back(path.verbs.subspan(verb, i - verb),
                                  path.points.subspan(point, next_point - point));
            verb = i;
            point = next_point;
        }
        next_point += verb_points(path.verbs[i]);
    }
    if (verb < path.verbs.size()) subpaths.emplace_back(path.verbs.subspan(verb), path.points.subspan(point));
    return subpaths;
}

namespace {

// A closed subpath keeps its start: the implied closing line now comes first, and the line that now comes
// last is implied.
void append_reversed(Path& out, Point start, std::vector<PathSegment>& run, bool closed) {
    const Point end = run.empty() ? start : run.back().end();
    out.move_to(closed ? start : end);
    // Move A, Line B, Line C, Close becomes Move A, Line C, Line B, Close: the line from C to A is
    // written out, and the one from A to B is dropped below.
    if (closed && end != start) out.line_to(end);
    if (closed && !run.empty() && run.front().verb == Verb::Line && (run.size() > 1 || end != start))
        run.erase(run.begin());
    for (size_t i = run.size(); i-- > 0;) append_segment(out, reverse_segment(run[i]));
    if (closed) out.close();
    run.clear();
}

}  // namespace

Path reverse_subpaths(PathView path) {
    Path out;
    std::vector<PathSegment> run;
    for (const PathView& subpath : split_subpaths(path)) {
        const Point start = subpath.points.front();
        Point current = start;
        const Point* next = subpath.points.data() + 1;
        bool open = true;
        for (const Verb verb : subpath.verbs.subspan(1)) {
            open = verb != Verb::Close;
            if (!open) {
                append_reversed(out, start, run, true);
                // Segments after a Close start here again. They come out as a subpath of their
                // own, because append_reversed begins with a Move.
                current = start;
                continue;
            }
            PathSegment& segment = run.emplace_back();
            segment.verb = verb;
            segment.p[0] = current;
            for (int i = 1; i <= verb_points(verb); ++i) segment.p[i] = *next++;
            current = segment.end();
        }
        // `open` is still true after a lone Move, which is kept that way.
        if (open) append_reversed(out, start, run, false);
    }
    return out;
}

}  // namespace stage
