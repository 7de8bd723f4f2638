// Keeps a stretch of each path and removes the rest.
#include <algorithm>

#include "stage-shape/ops/operators.h"
#include "stage-shape/ops/subpath_walk.h"

namespace stage {

namespace {

// Wraps the value into [0, 1).
double fraction(double value) {
    const double rest = std::fmod(value, 1);
    return rest < 0 ? rest + 1 : rest;
}

// In fractions of the whole length. It may run past the end and continue at the start.
struct Window {
    double origin, span;
};

void cut(const MeasuredSubpath& subpath, double from, double to, Path& out) {
    if (from == 0 && to == subpath.length) return out.append(subpath.path);
    cut_path_range(subpath, from, to, out);
}

// The window refers to a total length of `scale`, in which the subpath starts at `base`.
void keep_window(const MeasuredSubpath& subpath, const Window& window, double scale, double base,
                 std::vector<Path>& out) {
    const size_t before = out.size();
    for (const double turn : {0.0, -1.0}) {
        const double from = std::max(scale * (window.origin + turn) - base, 0.0);
        const double to = std::min(scale * (window.origin + turn + window.span) - base, subpath.length);
        if (to <= from) continue;
        Path piece;
        cut(subpath, from, to, piece);
        // After rounding, the window may be too short to leave anything.
        if (!piece.empty()) out.push_back(std::move(piece));
    }
    // On a closed outline, the stretch continues across the start.
    if (!subpath.path.closed() || out.size() - before < 2) return;
    const PathView tail = out.back();
    out[before].append(PathView(tail.verbs.subspan(1), tail.points.subspan(1)));
    out.pop_back();
}

}  // namespace

Result<void, ShapeError> apply(Geometry& geometry, const path_op::Trim& op) {
    const auto in_unit = [](double value) { return value >= 0 && value <= 1; };
    if (!in_unit(op.start) || !in_unit(op.end) || !std::isfinite(op.offset))
        return fail("트림 구간 또는 각도");
    if (std::abs(op.end - op.start) == 1) return {};
    const Window window{fraction(op.start + op.offset / 360), fraction(op.end - op.start)};
    for (GeometryItem& item : geometry) {
        const std::vector<Path> paths = std::move(item.paths);
        item.paths.clear();
        std::vector<MeasuredSubpath> subpaths;
        double total = 0, before = 0;
        for (SubpathWalk walk{paths, {}}; auto subpath = next_subpath_with_length(walk);) {
            total += subpath->length;
            subpaths.push_back(std::move(*subpath));
        }
        for (const MeasuredSubpath& subpath : subpaths) {
            if (op.sequential)
                keep_window(subpath, window, total, before, item.paths);
            else
                keep_window(subpath, window, subpath.length, 0, item.paths);
            before += subpath.length;
        }
    }
    return {};
}

}  // namespace stage
