/*
 * Flattens each subpath, splits its lines wherever they cross a guide, and maps every point
 * through the guides, separately for x and y. The mapping is linear between neighbouring guides,
 * so a line that crosses none stays straight and needs only its ends mapped. The guides are
 * checked first, because both the binary searches and the divisions rely on their order.
 */
#include "stage-shape/ops/slice.h"

#include <algorithm>

#include "curve/flatten.h"
#include "stage-shape/ops/operators.h"

namespace stage {

namespace {

constexpr size_t max_guides = 4096;

bool before(const SliceGuide& guide, double value) {
    return guide.source < value;
}

// Finds where the line from `from` to `to` crosses a guide, as fractions between 0 and 1.
void add_crossings(double from, double to, std::span<const SliceGuide> guides, std::vector<double>& out) {
    // Besides saving work, this avoids dividing by 0 below. Guides exactly at an end are left out,
    // since a point is already there. From 10 to 0, a guide at 4 gives (4 - 10) / (0 - 10) = 0.6.
    if (from == to) return;
    const double low = std::min(from, to), high = std::max(from, to);
    for (auto guide = std::lower_bound(guides.begin(), guides.end(), low, before);
         guide != guides.end() && guide->source < high; ++guide)
        if (guide->source > low) out.push_back((guide->source - from) / (to - from));
}

// One instance serves the whole geometry, so that the size limit applies to the sum of all
// subpaths. It only refers to the operation, which has to outlive it.
class Slicer {
  public:
    explicit Slicer(const path_op::Slice& op) : op_(op) {}

    Result<void, ShapeError> slice(std::vector<Point> points, bool closed, Path& out) {
        if (points.empty()) return {};
        // Repeating the first point lets the closing edge be split at the guides like the others.
        if (closed) points.push_back(points.front());
        out.move_to(map(points[0]));
        for (size_t i = 1; i < points.size(); ++i) {
            const Point from = points[i - 1], to = points[i];
            crossings_.clear();
            add_crossings(from.x, to.x, op_.x, crossings_);
            add_crossings(from.y, to.y, op_.y, crossings_);
            std::sort(crossings_.begin(), crossings_.end());
            // A line through the intersection of an x and a y guide can find the same fraction
            // twice.
            crossings_.erase(std::unique(crossings_.begin(), crossings_.end()), crossings_.end());
            count_ += crossings_.size() + 1;
            if (count_ > max_path_elements) return fail("분할 확대 결과 크기 초과");
            for (const double t : crossings_) out.line_to(map(lerp(from, to, t)));
            out.line_to(map(to));
        }
        if (closed) out.close();
        return {};
    }

  private:
    Point map(Point p) const { return {map_through_guides(p.x, op_.x), map_through_guides(p.y, op_.y)}; }

    const path_op::Slice& op_;
    size_t count_ = 0;  // in all paths
    std::vector<double> crossings_;
};

}  // namespace

// With guides 10 to 10 and 20 to 40, the value 15 becomes 10 + 5 / 10 * 30 = 25. Before the first
// guide and after the last, values move by the same distance as that guide. A value exactly on a
// guide lands on its target.
double map_through_guides(double value, std::span<const SliceGuide> guides) {
    if (guides.empty()) return value;
    const auto next = std::lower_bound(guides.begin(), guides.end(), value, before);
    if (next == guides.begin()) return next->target + (value - next->source);
    const SliceGuide& last = next[-1];
    if (next == guides.end()) return last.target + (value - last.source);
    return last.target + (value - last.source) / (next->source - last.source) * (next->target - last.target);
}

bool are_guides_valid(std::span<const SliceGuide> guides) {
    if (guides.size() > max_guides) return false;
    for (size_t i = 0; i < guides.size(); ++i) {
        if (!std::isfinite(guides[i].source) || !std::isfinite(guides[i].target)) return false;
        if (i == 0) continue;
        // Equal sources would divide by 0 in the mapping. Equal targets are allowed and flatten
        // the area between them.
        if (guides[i].source <= guides[i - 1].source || guides[i].target < guides[i - 1].target) return false;
    }
    return true;
}

Result<void, ShapeError> apply(Geometry& geometry, const path_op::Slice& op) {
    if (!are_guides_valid(op.x) || !are_guides_valid(op.y)) return fail("분할 확대 안내선 순서 또는 값");
    Slicer slicer(op);
    return rebuild_subpaths(
        geometry, [&](const GeometryItem& item, PathView subpath, Path& out) -> Result<void, ShapeError> {
            return slicer.slice(TRY(flatten_path_checked(subpath, item.tolerance)), subpath.closed(), out);
        });
}

}  // namespace stage
