/*
 * Computes two feather scales for each pixel by finding the nearest point of a closed outline and
 * interpolating between the control points around it. The control points are sorted and extended
 * past both ends first, then the outline is measured and its segments go into a tree of boxes.
 * After that, tree and points are only read, so the rows can be filled in parallel. Positions are
 * lengths along the outline until the last step divides them by the total.
 */
#include "stage-shape/mask_feather.h"

#include <algorithm>

#include "base/parallel.h"

namespace stage {

// ---- The nearest point of an outline

namespace {

constexpr size_t leaf_segments = 8;

Box box_of(std::span<const MaskSegment> segments) {
    Box box;
    for (const MaskSegment& segment : segments) {
        box.add(segment.start);
        box.add(segment.start + segment.direction);
    }
    return box;
}

// Splits at the median of the segment centres, along the longer side of the box. Nine segments
// become leaves of four and five. The span is reordered in place, but the leaves copy their
// segments, so the tree doesn't depend on the caller's vector.
SegmentTree build_tree(std::span<MaskSegment> segments) {
    SegmentTree tree{box_of(segments), {}, {}, {}};
    if (segments.size() <= leaf_segments) {
        tree.segments.assign(segments.begin(), segments.end());
        return tree;
    }
    const bool wide = tree.box.width() >= tree.box.height();
    const auto centre = [&](const MaskSegment& segment) {
        const Point at = segment.start + segment.direction * 0.5;
        return wide ? at.x : at.y;
    };
    const size_t half = segments.size() / 2;
    std::ranges::nth_element(segments, segments.begin() + ptrdiff_t(half), {}, centre);
    tree.first = std::make_unique<const SegmentTree>(build_tree(segments.first(half)));
    tree.second = std::make_unique<const SegmentTree>(build_tree(segments.subspan(half)));
    return tree;
}

double distance_squared(const Box& box, Point p) {
    // The gap is zero inside the box. Nothing in the box can be closer than this, which lets the
    // search skip whole subtrees.
    const Point gap = p - Point{std::clamp(p.x, box.min.x, box.max.x), std::clamp(p.y, box.min.y, box.max.y)};
    return dot(gap, gap);
}

void consider(const MaskSegment& segment, NearestSegment& best, Point query) {
    const double squared = dot(segment.direction, segment.direction);
    // Clamping keeps the point on the segment, and a segment of zero length counts as its start.
    // For a start of (0, 0), a direction of (10, 0), a begin of 20 and a query at (4, 3), t is
    // 0.4, the squared distance 9 and the value 24.
    const double t =
        squared > 0 ? std::clamp(dot(query - segment.start, segment.direction) / squared, 0.0, 1.0) : 0;
    const Point gap = query - (segment.start + segment.direction * t);
    const double distance = dot(gap, gap), value = segment.begin + segment.length * t;
    // Between equally near points the smaller value wins, so the result doesn't depend on the
    // order in which the tree is searched.
    if (distance < best.distance_squared || (distance == best.distance_squared && value < best.value))
        best = {distance, value, &segment};
}

}  // namespace

SegmentTree build_segment_tree(std::vector<MaskSegment> segments) {
    return build_tree(segments);
}

void nearest_segment_value(const SegmentTree& tree, NearestSegment& best, Point query) {
    for (const MaskSegment& segment : tree.segments) consider(segment, best, query);
    if (!tree.first) return;
    const SegmentTree *near = tree.first.get(), *far = tree.second.get();
    // The nearer half is searched first, as it will probably lower the best distance enough to
    // rule out the other.
    double to_near = distance_squared(near->box, query), to_far = distance_squared(far->box, query);
    if (to_far < to_near) {
        std::swap(near, far);
        std::swap(to_near, to_far);
    }
    // Equal distances must be searched too, since that half may hold a point with a smaller value.
    if (to_near <= best.distance_squared) nearest_segment_value(*near, best, query);
    if (to_far <= best.distance_squared) nearest_segment_value(*far, best, query);
}

// ---- The scales along the outline

bool feather_keys_strictly_increasing(std::span<const FeatherPoint> points) {
    for (size_t i = 1; i < points.size(); ++i)
        if (!(points[i - 1].position < points[i].position)) return false;
    return true;
}

uint32_t feather_scale_pixel(std::span<const FeatherPoint> points, double position) {
    // There must be at least one point. Outside the range of the points both neighbours are the
    // same one, so its scale applies unchanged. Between 0.2 with scale 0 and 0.6 with scale 1,
    // position 0.3 gives t = 0.25 and a byte of 64.
    const auto next = std::ranges::lower_bound(points, position, {}, &FeatherPoint::position);
    const FeatherPoint& left = next == points.begin() ? *next : next[-1];
    const FeatherPoint& right = next == points.end() ? points.back() : *next;
    const double way = right.position - left.position, t = way > 0 ? (position - left.position) / way : 0;
    const auto byte = [&](double from, double to) {
        return uint32_t(std::min(std::round((from + (to - from) * t) * 255), 255.0));
    };
    return 0xff000000 | byte(left.scale_y, right.scale_y) << 8 | byte(left.scale_x, right.scale_x);
}

// ---- The map

namespace {

struct Outline {
    std::vector<MaskSegment> segments;
    double length = 0;
};

Outline measure(std::span<const Point> points) {
    Outline outline;
    for (size_t i = 0; i < points.size(); ++i) {
        // The modulo adds the segment from the last point back to the first. A square with sides
        // of 10 has segments that begin at 0, 10, 20 and 30, and a length of 40.
        const Point way = points[(i + 1) % points.size()] - points[i];
        outline.segments.push_back({points[i], way, outline.length, length(way)});
        outline.length += length(way);
    }
    return outline;
}

// Sorts the points and adds neighbours beyond the outline's start and end.
Result<std::vector<FeatherPoint>, std::string_view> arrange(std::vector<FeatherPoint> points) {
    const auto in_unit = [](double value) { return value >= 0 && value <= 1; };
    for (FeatherPoint& point : points) {
        if (!in_unit(point.position) || !in_unit(point.scale_x) || !in_unit(point.scale_y))
            return fail("페더 조절점 위치 또는 배율");
        // On a closed outline both ends are the same place, so points at 0 and at 1 are reported
        // as duplicates below.
        if (point.position == 1) point.position = 0;
    }
    std::ranges::sort(points, {}, &FeatherPoint::position);
    if (!feather_keys_strictly_increasing(points)) return fail("중복된 페더 조절점");
    if (points.size() < 2) return points;
    // The copies let the scales run on across the start of the outline. Points at 0.2 and 0.8
    // become -0.2, 0.2, 0.8 and 1.2, so position 0.9 lies a quarter of the way from the last point
    // to the first.
    FeatherPoint before = points.back(), after = points.front();
    before.position -= 1;
    after.position += 1;
    points.insert(points.begin(), before);
    points.push_back(after);
    return points;
}

void fill_row(const SegmentTree& tree, std::span<const FeatherPoint> points, double length, double y,
              std::span<uint32_t> row) {
    // The guess starts afresh in each row, so rows share no state that changes.
    const MaskSegment* before = nullptr;
    for (size_t x = 0; x < row.size(); ++x) {
        // Distances are measured from the middle of the pixel.
        const Point pixel{double(x) + 0.5, y};
        NearestSegment nearest;
        // The segment nearest to the previous pixel is a good first guess, which rules out most others.
        if (before) consider(*before, nearest, pixel);
        nearest_segment_value(tree, nearest, pixel);
        row[x] = feather_scale_pixel(points, nearest.value / length);
        before = nearest.segment;
    }
}

}  // namespace

Result<std::vector<uint32_t>, std::string_view> build_feather_map(std::span<const Point> outline,
                                                                  std::vector<FeatherPoint> points,
                                                                  uint32_t width, uint32_t height) {
    points = TRY(arrange(std::move(points)));
    const size_t pixels = size_t(width) * height;
    // Without control points both scales are 1, which is 255 in red and green.
    if (points.empty()) return std::vector<uint32_t>(pixels, 0xff00ffff);
    if (points.size() == 1) return std::vector<uint32_t>(pixels, feather_scale_pixel(points, 0));
    Outline measured = measure(outline);
    // Rejects a NaN length as well as zero, because each row divides by it.
    if (!(measured.length > 0)) return fail("길이가 없는 페더 경로");
    const SegmentTree tree = build_segment_tree(std::move(measured.segments));
    std::vector<uint32_t> map(pixels);
    parallel_for(height, [&](size_t y) {
        // Each call writes only to its own row of the map.
        fill_row(tree, points, measured.length, double(y) + 0.5, std::span(map).subspan(y * width, width));
    });
    return map;
}

}  // namespace stage
