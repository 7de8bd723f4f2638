/*
 * Blurs a picture by a size that changes along a line. A few evenly blurred levels are made, and
 * between two neighbouring sizes a draw mixes the two levels around it. Each level covers only the
 * area where the ramp needs it, found by cutting the target with the lines at which the ramp
 * reaches the level's size. All the draws then go into a single pass over the target.
 */
#include "stage-fx/shared/progressive.h"

#include <cmath>
#include <limits>
#include <numbers>

#include "stage-fx/shaders/progressive_blur.wgsl.h"

namespace stage {
namespace {

constexpr double infinity = std::numeric_limits<double>::infinity();

// Part of the way from start to end.
struct Stretch {
    // 0 is the start of the ramp and 1 its end; infinite values stand for the areas before and
    // after it. If from is greater than to, the stretch is empty.
    double from, to;
};

// The stretch in which the ramp's size is between two levels.
Stretch stretch_of(const BlurRamp& ramp, double low, double high) {
    const auto holds = [&](double size) { return size >= low && size <= high; };
    // Without a direction the end size holds everywhere, so the stretch is either the whole plane
    // or empty.
    if (ramp.start == ramp.end) return holds(ramp.end_size) ? Stretch{-infinity, infinity} : Stretch{1, 0};
    const double rise = ramp.end_size - ramp.start_size;
    // An even ramp begins as the empty stretch 1 to 0, which the infinities below replace if its
    // size fits.
    double from = rise == 0 ? 1 : (low - ramp.start_size) / rise,
           to = rise == 0 ? 0 : (high - ramp.start_size) / rise;
    // On a falling ramp the higher size comes first. From 6 down to 0, the sizes 1 to 2 give 0.83
    // and 0.67 before the swap.
    if (rise < 0) std::swap(from, to);
    // Before the start and after the end, the size stays the same.
    if (holds(ramp.start_size)) from = -infinity;
    if (holds(ramp.end_size)) to = infinity;
    // Finite ends are kept within the ramp. If the ramp doesn't reach these sizes, from ends up
    // above to: for 2 to 5, the sizes 0 to 1 give 0 and -0.33.
    return {std::max(from, from == -infinity ? from : 0.0), std::min(to, to == infinity ? to : 1.0)};
}

using Polygon = std::vector<Point>;

// Keeps the part of a polygon where `side` isn't negative.
template <class Side>
Polygon clip(const Polygon& polygon, const Side& side) {
    Polygon kept;
    for (size_t i = 0; i < polygon.size(); ++i) {
        const Point a = polygon[i], b = polygon[(i + 1) % polygon.size()];
        const double at_a = side(a), at_b = side(b);
        if (at_a >= 0) kept.push_back(a);
        // Adds the point where the edge crosses the line. `side` must be linear for that: with 3
        // at a and -1 at b, it lies 0.75 of the way. The signs differ here, so the divisor isn't
        // 0.
        if ((at_a >= 0) != (at_b >= 0)) kept.push_back(lerp(a, b, at_a / (at_a - at_b)));
    }
    return kept;
}

// The texels of the target that may lie in the stretch.
PixelRect stretch_rect(const PixelRect& target, const BlurRamp& ramp, Stretch part) {
    if (part.from > part.to) return {};
    const double left = target.x, top = target.y, right = target.right(), bottom = target.bottom();
    Polygon area = {{left, top}, {right, top}, {right, bottom}, {left, bottom}};
    const Point way = ramp.end - ramp.start;
    // Projects a point onto the ramp, with 0 at the start and 1 at the end. If both coincide this
    // would divide by 0, but stretch_of then gives no finite end that would call it.
    const auto place = [&](Point p) { return dot(p - ramp.start, way) / dot(way, way); };
    if (part.from != -infinity) area = clip(area, [&](Point p) { return place(p) - part.from; });
    if (part.to != infinity) area = clip(area, [&](Point p) { return part.to - place(p); });
    if (area.empty()) return {};
    Point min = area[0], max = area[0];
    for (Point p : area) {
        min = {std::min(min.x, p.x), std::min(min.y, p.y)};
        max = {std::max(max.x, p.x), std::max(max.y, p.y)};
    }
    // What counts is a texel's centre, which rounding may put on the other side.
    const PixelRect box = {int32_t(std::floor(min.x)) - 1, int32_t(std::floor(min.y)) - 1,
                           uint32_t(std::ceil(max.x) - std::floor(min.x)) + 2,
                           uint32_t(std::ceil(max.y) - std::floor(min.y)) + 2};
    return irect_intersection(box, target);
}

bool contains(const PixelRect& outer, const PixelRect& inner) {
    return irect_intersection(outer, inner) == inner;
}

Result<PassImage, EffectError> blur_level(PassContext& run, const PassImage& source, const PixelRect& area,
                                          BlurKernel kernel, EdgeRule edge, double size) {
    if (size > 0) return blur_region(run, source, area, kernel, edge, size, size);
    // The picture itself can be used if it has all the texels.
    if (edge == EdgeRule::Transparent || contains(source.rect, area)) return source;
    return pad_region(run, source, area, edge);
}

}  // namespace

std::vector<double> blur_level_sizes(double top) {
    std::vector<double> sizes = {0};
    // Neighbouring levels from size 1 on differ by at most the square root of 2. If top is 1 or
    // less, the loop adds nothing and the list is just 0 and top, so there are always at least two
    // entries.
    for (double size = std::min(top, 1.0); size < top; size *= std::numbers::sqrt2) sizes.push_back(size);
    sizes.push_back(top);
    return sizes;
}

Result<PassImage, EffectError> progressive_blur_levels(PassContext& run, const PassImage& source,
                                                       const PixelRect& target, BlurKernel kernel,
                                                       const BlurRamp& ramp, EdgeRule edge) {
    const std::vector<double> sizes = blur_level_sizes(ramp.top());
    const size_t slots = sizes.size() - 1;
    std::vector<PixelRect> areas;
    for (size_t k = 0; k < slots; ++k)
        areas.push_back(stretch_rect(target, ramp, stretch_of(ramp, sizes[k], sizes[k + 1])));

    // Level k is the upper one for the area before it and the lower one for the area after it, so
    // it is blurred once for both. Both areas lie within the target, and at least one isn't empty
    // when this is called.
    const auto level = [&](size_t k) {
        const PixelRect before = k > 0 ? areas[k - 1] : PixelRect{},
                        after = k < slots ? areas[k] : PixelRect{};
        return blur_level(run, source, *irect_union(before, after), kernel, edge, sizes[k]);
    };
    std::vector<PassDraw> draws;
    std::optional<PassImage> low;
    for (size_t k = 0; k < slots; ++k) {
        if (areas[k].empty()) {
            // The next level isn't made for an empty area, so `low` must not be carried on;
            // otherwise the next draw would mix the wrong level.
            low.reset();
            continue;
        }
        if (!low) low = TRY(level(k));
        const PassImage high = TRY(level(k + 1));
        // The outermost limits are opened: -1 lies below size 0, and infinity keeps rounding to
        // float from cutting off the top size.
        const MixLevelsParams params = {.start = {float(ramp.start.x), float(ramp.start.y)},
                                        .end = {float(ramp.end.x), float(ramp.end.y)},
                                        .start_size = float(ramp.start_size),
                                        .end_size = float(ramp.end_size),
                                        .low = float(sizes[k]),
                                        .high = float(sizes[k + 1]),
                                        .above = k == 0 ? -1 : float(sizes[k]),
                                        .up_to = k + 1 == slots ? float(infinity) : float(sizes[k + 1])};
        draws.push_back({{.shader = "progressive_blur",
                          .source = shaders::progressive_blur,
                          .entry = "mix_levels",
                          .inputs = {*low, high},
                          .params = pack(params),
                          .loop = &PassLoops::mix_levels},
                         areas[k]});
        // What was the upper level is the lower one of the next draw.
        low = high;
    }
    if (draws.empty()) return fail(EffectError::Invalid{"점진 흐림 단계가 없다"});
    return record_effect_draws(run, target, std::move(draws));
}

}  // namespace stage
