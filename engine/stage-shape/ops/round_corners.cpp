// Rounds corners, each with its own radius, and optionally smooths them.
#include <algorithm>
#include <map>
#include <numeric>

#include "stage-shape/ops/corners.h"
#include "stage-shape/ops/operators.h"

namespace stage {

namespace {

constexpr double least_turn = 1e-6;  // radians: below this, or this close to a half turn, there is no corner

// One left at its defaults has a radius of 0 and stands for a place that isn't rounded, such as
// the start of an open subpath.
struct RoundedCorner {
    Corner corner{};
    double radius = 0;  // as requested; 0 leaves the corner sharp
    CornerSmoothing shape;
    bool fitted = false;

    // How much of each edge it would take up without smoothing.
    double wish() const { return radius > 0 ? radius * std::tan(corner.turn / 2) : 0; }
    Point begin() const { return corner.at - corner.in * shape.extent; }
    Point end() const { return corner.at + corner.out * shape.extent; }
};

// The constructor finds the corners that can be rounded, fit() decides how much of the edges each
// takes, and write() draws the result. fit() must run before write(), which takes the extents and
// curves from the fitted shapes. Sides and corners share their indices: corner i lies between side
// i - 1 and side i, wrapping around.
class Rounder {
  public:
    Rounder(PathView subpath, const std::function<double(size_t)>& radius_of) : subpath_(subpath) {
        for (const PathSegment& segment : segments(subpath)) sides_.push_back(segment);
        corners_.resize(sides_.size());
        // An open subpath has no side before its first point, so that corner keeps its defaults.
        // On a closed one, corner 0 lies between the last side and the first.
        for (size_t i = subpath.closed() ? 0 : 1; i < sides_.size(); ++i) {
            const PathSegment &before = side(i + sides_.size() - 1), &after = sides_[i];
            // A corner that touches a curved side keeps a radius of 0 and so stays sharp.
            if (!corner_is_straight(before) || !corner_is_straight(after)) continue;
            Corner corner{after.start(), unit_vector(before.end() - before.start()),
                          unit_vector(after.end() - after.start()), 0};
            // The angle between the two directions, whichever way the path bends: going on
            // straight gives 0, and in = (1, 0) with out = (0, 1) gives atan2(1, 0), a quarter
            // turn.
            corner.turn = std::abs(std::atan2(cross(corner.in, corner.out), dot(corner.in, corner.out)));
            // Close to a half turn, the tangent in wish() would grow without bound.
            if (corner.turn < least_turn || corner.turn > std::numbers::pi - least_turn) continue;
            corners_[i].corner = corner;
            corners_[i].radius = radius_of(i);
        }
    }

    // Large corners are fitted first; two corners on the same edge share it in proportion to their size.
    void fit(double smoothing) {
        std::vector<size_t> order(corners_.size());
        std::iota(order.begin(), order.end(), 0);
        // Being stable, the sort keeps corners of equal size in path order, so the same input is
        // always fitted in the same order. Corners with a radius of 0 wish for nothing and come
        // last.
        std::stable_sort(order.begin(), order.end(),
                         [&](size_t a, size_t b) { return corners_[a].wish() > corners_[b].wish(); });
        for (const size_t i : order) {
            RoundedCorner& corner = corners_[i];
            if (corner.radius > 0) {
                const size_t count = corners_.size();
                // A corner takes the same length from both of its edges, so the tighter edge
                // decides.
                const double room =
                    std::min(room_on(side(i + count - 1), corner, corners_[(i + count - 1) % count]),
                             room_on(sides_[i], corner, corners_[(i + 1) % count]));
                corner.shape = corner_smoothing_params(corner.radius, smoothing, room, corner.corner.turn);
            }
            corner.fitted = true;
        }
    }

    // Each side is written together with the corner after it. A rounded first corner is therefore
    // drawn last, by the closing side, and the path has to start where that corner ends.
    void write(Path& out) const {
        if (sides_.empty()) return out.append(subpath_);
        out.move_to(corners_[0].radius > 0 ? corners_[0].end() : sides_[0].start());
        for (size_t i = 0; i < sides_.size(); ++i) {
            const bool last = i + 1 == sides_.size() && !subpath_.closed();
            write_side(sides_[i], corners_[i], last ? RoundedCorner{} : corners_[(i + 1) % corners_.size()],
                       out);
        }
        if (subpath_.closed()) out.close();
    }

  private:
    const PathSegment& side(size_t i) const { return sides_[i % sides_.size()]; }

    // Once the neighbour is fitted, whatever it left is free: of an edge of 90 where it took 50,
    // 40 remain. Before that, the edge is split by wishes: 20 against 10 on an edge of 90 gives
    // this corner 60. A sharp neighbour wishes for 0 and leaves the whole edge. The corner's own
    // radius must be above 0, or two sharp corners would divide 0 by 0.
    static double room_on(const PathSegment& side, const RoundedCorner& corner,
                          const RoundedCorner& neighbour) {
        const double edge = distance(side.start(), side.end());
        if (neighbour.fitted) return edge - neighbour.shape.extent;
        return edge * corner.wish() / (corner.wish() + neighbour.wish());
    }

    // Adds the side except for its start, and the corner after it.
    static void write_side(const PathSegment& side, const RoundedCorner& before, const RoundedCorner& after,
                           Path& out) {
        // Sides between two sharp corners are copied as they are, curves included. Past this point
        // one end is rounded, which the constructor only allows on straight sides, so a line is
        // enough.
        if (before.radius == 0 && after.radius == 0) return append_segment(out, side);
        const Point end = after.radius > 0 ? after.begin() : side.end();
        // Two corners can use up the whole edge between them; the second then starts where the
        // first ended and needs no line.
        if (out.points.back() != end) out.line_to(end);
        if (after.radius == 0) return;
        for (const PathSegment& curve : smooth_corner_curves(after.shape, after.corner))
            append_segment(out, curve);
    }

    PathView subpath_;
    std::vector<PathSegment> sides_;
    std::vector<RoundedCorner> corners_;  // at the start of each side
};

// Includes the end of an open subpath, though it is never rounded.
size_t corner_count(PathView subpath) {
    // A closed square counts 4. An open subpath of 3 segments also counts 4, so its end point
    // takes up a vertex number as well.
    size_t count = subpath.closed() ? 0 : 1;
    for (auto at = segments(subpath).begin(); at != SegmentRange::End{}; ++at) ++count;
    return count;
}

Result<void, ShapeError> check_radii(std::span<const VertexRadius> vertices, bool figma, double radius,
                                     double smoothing) {
    // Written as a negated comparison so that NaN counts as bad too.
    const auto bad = [](double r) { return !(r >= 0) || !std::isfinite(r); };
    if (bad(radius) ||
        std::any_of(vertices.begin(), vertices.end(), [&](const auto& v) { return bad(v.radius); }) ||
        !(smoothing >= 0 && smoothing <= 1))
        return fail("꼭짓점 반지름 또는 스무딩");
    if (smoothing != 0 && !figma) return fail("스무딩은 figma 방식에서만 쓴다");
    return {};
}

}  // namespace

Result<void, ShapeError> round_path_corners(Geometry& geometry, std::span<const VertexRadius> vertices,
                                            bool figma, double radius, double smoothing) {
    TRY(check_radii(vertices, figma, radius, smoothing));
    std::map<size_t, double> own;
    // If a vertex is listed twice, the last radius wins.
    for (const VertexRadius& vertex : vertices) own[vertex.vertex] = vertex.radius;
    const GeometryItem* current = nullptr;
    size_t first = 0;  // the index of the subpath's first corner within its item
    return rebuild_subpaths(
        geometry, [&](const GeometryItem& item, PathView subpath, Path& out) -> Result<void, ShapeError> {
            // Vertex numbers run through all subpaths of an item and start again at 0 with the
            // next item. After a closed square, the first corner of the following subpath is
            // vertex 4. This needs the subpaths of an item to arrive one after another.
            if (current != &item) first = 0;
            current = &item;
            const auto radius_of = [&](size_t corner) {
                const auto found = own.find(first + corner);
                // A vertex with its own radius of 0 stays sharp even if the common radius is
                // larger.
                return found == own.end() ? radius : found->second;
            };
            if (figma) {
                Rounder rounder(subpath, radius_of);
                rounder.fit(smoothing);
                rounder.write(out);
            } else {
                cut_corners(subpath, radius_of, out);
            }
            first += corner_count(subpath);
            return {};
        });
}

Result<void, ShapeError> apply(Geometry& geometry, const path_op::RoundCorners& op) {
    return round_path_corners(geometry, op.vertices, op.figma, op.radius, op.smoothing);
}

}  // namespace stage
