#include "stage-shape/ops/flat_size.h"

#include <algorithm>

#include "curve/segment.h"

namespace stage {

namespace {

constexpr double max_points = 2'000'000;  // so that a single path can't take all memory

struct Estimate {
    double points = 0;
    double turn = 0;  // the sum of all changes of direction, in radians
};

// Wang's formula: how many lines keep a curve of degree n within the tolerance.
double lines_of(const PathSegment& segment, double tolerance) {
    const Point* p = segment.p;
    const auto bend = [&](int i) { return length(p[i] - p[i + 1] * 2 + p[i + 2]); };
    switch (segment.verb) {
        case Verb::Quad:
            return std::ceil(std::sqrt(bend(0) / (4 * tolerance)));
        case Verb::Cubic:
            return std::ceil(std::sqrt(std::max(bend(0), bend(1)) * 3 / (4 * tolerance)));
        default:
            return 1;
    }
}

Estimate estimate(PathView path, double tolerance) {
    Estimate sum;
    Point before;
    for (const PathSegment& segment : segments(path)) {
        sum.points += std::max(lines_of(segment, tolerance), 1.0);
        for (int i = 0; i < verb_points(segment.verb); ++i) {
            const Point way = segment.p[i + 1] - segment.p[i];
            if (way == Point{}) continue;
            sum.turn += std::abs(std::atan2(cross(before, way), dot(before, way)));
            before = way;
        }
    }
    return sum;
}

}  // namespace

Result<void, std::string_view> check_flat_size(PathView path, double tolerance) {
    double points = 0;
    for (const PathSegment& segment : segments(path)) points += lines_of(segment, tolerance);
    if (!(points <= max_points)) return fail("경로를 펼친 점 수 초과");
    return {};
}

Result<void, std::string_view> check_outline_size(PathView path, double width, double tolerance) {
    const Estimate size = estimate(path, tolerance);
    // A line across the angle 2a misses its circle by r·(1 - cos a), which is nearly r·a²/2.
    const double arc_points = size.turn * std::sqrt(width / 2 / (8 * tolerance));
    if (!(size.points * 2 + arc_points <= max_points)) return fail("선 윤곽 크기 초과");
    return {};
}

}  // namespace stage
