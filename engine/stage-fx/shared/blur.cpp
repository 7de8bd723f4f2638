/*
 * Blurs a picture one axis at a time, on a smaller grid if the blur is wide. For each axis a plan
 * holds the factor of that grid and the kernel for the blur that remains; blur_with joins it with
 * the spans of source and target, from which follows what each pass must read and write. Without
 * reduction, a pass along x is followed by one along y. Otherwise the picture is averaged down
 * first, convolved on the small grid and enlarged to the target.
 */
#include "stage-fx/shared/blur.h"

#include <algorithm>
#include <cmath>

#include "stage-fx/shaders/convolve.wgsl.h"
#include "stage-fx/shaders/ops.wgsl.h"

namespace stage {
namespace {

// A pass reduces by at most 8 along an axis, so the largest factor that plan_axis gives, 4096,
// takes four passes.
constexpr int halvings_per_pass = 3;

// Up to this size a blur reads every texel; for wider ones the picture is reduced first.
double direct_size(BlurKernel kernel) {
    // Both limits lead to about fifty reads per texel: a Gaussian of 8 has 24 weights on each side
    // of the centre, so 49 in all, and a tent of 24 has 25, so 51.
    return kernel == BlurKernel::Gaussian ? 8 : 24;
}

// A half-open range of texels. It uses 64 bits so that growing and scaling have room beyond 32-bit
// coordinates. After cut, the end may lie before the beginning, which make_rect turns into size 0.
struct Span {
    int64_t begin = 0, end = 0;

    Span grown(int64_t by) const { return {begin - by, end + by}; }
    Span cut(Span to) const { return {std::max(begin, to.begin), std::min(end, to.end)}; }
    // Like cut, but keeps the nearest texel if nothing would be left.
    Span clamped(Span to) const {
        // `to` must hold at least one texel, as std::clamp needs ordered bounds. For example, 10
        // to 14 within 0 to 5 becomes 4 to 5.
        return {std::clamp(begin, to.begin, to.end - 1), std::clamp(end, to.begin + 1, to.end)};
    }
};
Span columns(const PixelRect& rect) {
    return {rect.x, rect.right()};
}
Span rows(const PixelRect& rect) {
    return {rect.y, rect.bottom()};
}

PixelRect make_rect(Span x, Span y) {
    return {int32_t(x.begin), int32_t(y.begin), uint32_t(std::max<int64_t>(0, x.end - x.begin)),
            uint32_t(std::max<int64_t>(0, y.end - y.begin))};
}

// Plain division rounds towards zero, which would shift the grid left of the origin. Here -5 by 4
// gives -2. `by` must be positive.
int64_t floor_div(int64_t value, int64_t by) {
    return value >= 0 ? value / by : -((-value + by - 1) / by);
}

// The texels of a reduced grid that cover any part of a span.
Span reduced(Span span, int64_t factor) {
    // The end is rounded up, as a negated floor: -3 to 9 with factor 4 becomes -1 to 3.
    return {floor_div(span.begin, factor), -floor_div(-span.end, factor)};
}

// The share of a tent of area 1 that lies left of t; it is one half at t = 0.
double tent_integral(double t, double radius) {
    if (t <= -radius) return 0;
    if (t >= radius) return 1;
    if (t <= 0) return (radius + t) * (radius + t) / (2 * radius * radius);
    return 1 - (radius - t) * (radius - t) / (2 * radius * radius);
}

// One axis of a blur: the grid to work on, and the blur that remains to be done there.
struct BlurAxis {
    // Both spans count full texels, whereas wanted and read answer in texels of the reduced grid.
    Span source;  // where the picture has texels
    Span target;
    int64_t factor;
    std::vector<float> weights;

    int64_t reach() const { return weights.empty() ? 0 : int64_t(weights.size()) - 1; }
    // The reduced texels needed for enlarging, or the target itself.
    Span wanted() const { return factor == 1 ? target : reduced(target, factor).grown(1); }
    // The texels that blurring reads. Nothing lies outside a picture with transparent edges; if edges are
    // repeated, one texel beyond stands for all others.
    Span read(EdgeRule edge) const {
        const Span all = wanted().grown(reach()), held = reduced(source, factor);
        if (edge == EdgeRule::Transparent) return all.cut(held);
        // The extra texel is needed because the last one held may mix picture and edge. With a
        // picture of 0 to 10 and factor 4, reduced texel 2 covers 8 to 12, and only texel 3 is
        // nothing but edge.
        return edge == EdgeRule::Clamp ? all.clamped(held.grown(1)) : all;
    }
    // The part of them that a pass along the other axis must keep, if the pass along this axis gets the rest
    // from the edge rule.
    Span kept(EdgeRule edge) const {
        // Compares reads with the source directly, so this is meant for factor 1, where both are
        // on the same grid.
        const Span all = read(edge), inside = all.cut(source);
        if (edge == EdgeRule::Clamp) return all.clamped(source);
        const bool leaves = inside.begin != all.begin || inside.end != all.end;
        // Repeating and mirroring depend on the picture's full length, so it must stay whole once
        // a read leaves it. For a source of 0 to 100, reads of -6 to 16 keep all of it, but reads
        // of 14 to 36 keep just those.
        return leaves && edge != EdgeRule::Transparent ? source : inside;
    }
};

AxisBlur plan_axis(BlurKernel kernel, double size) {
    // A Gaussian of 60 is halved three times to 7.5, so the factor is 8 and about 7.48 remains for
    // the kernel. If nothing remains, the weights stay empty and the axis gets no convolution.
    AxisBlur axis{.factor = 1 << count_halvings(size, direct_size(kernel))};
    const double left = residual_blur_radius(kernel, size, axis.factor);
    if (left > 0) axis.weights = build_blur_kernel(kernel, left);
    return axis;
}

// Reduces each axis by its factor, with several halvings per pass.
Result<PassImage, EffectError> reduce_for_blur(PassContext& run, PassImage image, const BlurAxis& x,
                                               const BlurAxis& y, EdgeRule edge) {
    const Span columns = x.read(edge), rows = y.read(edge);
    int64_t rest_x = x.factor, rest_y = y.factor;
    while (rest_x > 1 || rest_y > 1) {
        const int64_t step_x = std::min<int64_t>(rest_x, 1 << halvings_per_pass);
        const int64_t step_y = std::min<int64_t>(rest_y, 1 << halvings_per_pass);
        rest_x /= step_x;
        rest_y /= step_y;
        // rest_x and rest_y are what later passes still reduce, so the final span is scaled up by
        // them. With factor 16 and columns -1 to 5, the first pass writes -2 to 10 and the second
        // exactly -1 to 5. Later passes thus read only texels that the first has written.
        const PixelRect target = make_rect({columns.begin * rest_x, columns.end * rest_x},
                                           {rows.begin * rest_y, rows.end * rest_y});
        image = TRY(reduce_region(run, image, target, int32_t(step_x), int32_t(step_y), edge));
    }
    return image;
}

Result<PassImage, EffectError> blur_direct(PassContext& run, PassImage image, const BlurAxis& x,
                                           const BlurAxis& y, EdgeRule edge) {
    if (!x.weights.empty()) {
        // The pass along x must also leave the rows around the target that the pass along y will
        // read.
        const PixelRect target = make_rect(x.target, y.weights.empty() ? y.target : y.kept(edge));
        image = TRY(convolve_axis(run, image, target, 0, x.weights, edge));
    }
    const PixelRect target = make_rect(x.target, y.target);
    if (!y.weights.empty()) return convolve_axis(run, image, target, 1, y.weights, edge);
    // Reached if y has no kernel. After a pass along x the rectangle already fits, and pad_region
    // adds nothing.
    return pad_region(run, image, target, edge);
}

Result<PassImage, EffectError> blur_reduced(PassContext& run, PassImage image, const BlurAxis& x,
                                            const BlurAxis& y, EdgeRule edge) {
    image = TRY(reduce_for_blur(run, image, x, y, edge));
    // With the other rules, all the texels that are read exist by now.
    const EdgeRule rest = edge == EdgeRule::Clamp ? edge : EdgeRule::Transparent;
    if (!x.weights.empty()) {
        // Columns shrink to what enlarging needs, but the rows must still include the reach of the
        // pass along y.
        const PixelRect target = make_rect(x.wanted(), y.weights.empty() ? y.wanted() : y.read(edge));
        image = TRY(convolve_axis(run, image, target, 0, x.weights, rest));
    }
    if (!y.weights.empty())
        image = TRY(convolve_axis(run, image, make_rect(x.wanted(), y.wanted()), 1, y.weights, rest));
    return enlarge_region(run, image, make_rect(x.target, y.target), int32_t(x.factor), int32_t(y.factor));
}

}  // namespace

// Texel k of a tent covers k - 0.5 to k + 0.5, hence the added half: size 6 gives 7.
// build_blur_kernel takes its length from the same formulas, so they must change together.
double blur_reach(BlurKernel kernel, double size) {
    if (kernel == BlurKernel::Gaussian) return size > 0 ? std::ceil(3 * size) : 0;
    return size > 0.01 ? std::ceil(size + 0.5) : 0;
}

std::vector<float> build_blur_kernel(BlurKernel kernel, double size) {
    if (kernel == BlurKernel::Tent) {
        if (!(size > 0.01)) return {1};
        // Each weight is the tent's area over one texel, so the kernel sums to 1 without a
        // division: size 1 gives 0.75, 0.125 and 0.
        std::vector<float> weights(size_t(std::ceil(size + 0.5)) + 1);
        for (size_t k = 0; k < weights.size(); ++k)
            weights[k] = float(tent_integral(k + 0.5, size) - tent_integral(k - 0.5, size));
        return weights;
    }
    // The size must be above 0 here, or the centre would be 0 divided by 0. plan_axis asks for a
    // kernel only if some blur remains.
    std::vector<double> raw(size_t(std::max(std::ceil(3 * size), 1.0)) + 1);
    double sum = 0;
    for (size_t k = 0; k < raw.size(); ++k) {
        raw[k] = std::exp(-0.5 * double(k * k) / (size * size));
        // All weights but the centre serve both sides and count twice. For size 1 the sum is about
        // 2.506, so the centre becomes 0.399.
        sum += k == 0 ? raw[k] : 2 * raw[k];
    }
    std::vector<float> weights;
    for (double weight : raw) weights.push_back(float(weight / sum));
    return weights;
}

int count_halvings(double size, double longest) {
    // Limits the factor to 4096 and ends the loop even for an infinite size. Sizes that are still
    // too long then get a longer kernel.
    constexpr int most = 12;
    int halvings = 0;
    while (halvings < most && std::ldexp(size, -halvings) > longest) ++halvings;
    return halvings;
}

double residual_blur_radius(BlurKernel kernel, double size, double factor) {
    if (!(size > 0)) return 0;
    // Variances add up: that of averaging, that of enlarging, and that of a tent, which is a sixth of its
    // squared size.
    const double shape = kernel == BlurKernel::Gaussian ? 1 : 6;
    // This is in units of reduced texels, so it is subtracted after the division by the squared
    // factor. For a Gaussian of 60 and factor 8, (3600 - 5.25) / 64 - 1/6 is about 56, whose root
    // is 7.48.
    const double enlargement = factor > 1 ? 1.0 / 6 : 0;
    const double variance =
        (size * size / shape - (factor * factor - 1) / 12) / (factor * factor) - enlargement;
    // If reducing and enlarging already blur more than was asked for, the variance is negative and
    // nothing remains to be done.
    return std::sqrt(shape * std::max(variance, 0.0));
}

Result<PassImage, EffectError> record_ops_pass(PassContext& run, const PixelRect& target,
                                               std::string_view entry, std::vector<PassImage> inputs,
                                               const OpsParams& params, std::vector<float> weights,
                                               PassLoop PassLoops::*loop) {
    return record_effect_pass(run, target,
                              {.shader = "ops",
                               .source = shaders::ops,
                               .entry = entry,
                               .inputs = std::move(inputs),
                               .params = pack(params),
                               .weights = std::move(weights),
                               .loop = loop});
}

Result<PassImage, EffectError> convolve_axis(PassContext& run, const PassImage& source,
                                             const PixelRect& target, uint32_t axis,
                                             std::vector<float> weights, EdgeRule edge) {
    constexpr uint32_t lines = 64, texels = 8;  // lines per group, texels per invocation
    const uint32_t length = axis == 0 ? target.width : target.height;
    const uint32_t across = axis == 0 ? target.height : target.width;
    // Must come before the weights are moved away below. The last value is the reach, so at least
    // the centre weight has to be there.
    const ConvolveParams params = {edge, axis, int32_t(weights.size()) - 1};
    return record_compute_pass(run, target,
                               {.shader = "convolve",
                                .source = shaders::convolve,
                                .entry = "convolve",
                                .inputs = {source},
                                .params = pack(params),
                                .weights = std::move(weights),
                                .loop = &PassLoops::convolve},
                               (across + lines - 1) / lines, (length + texels - 1) / texels);
}

Result<PassImage, EffectError> pad_region(PassContext& run, const PassImage& source, const PixelRect& target,
                                          EdgeRule edge) {
    if (source.rect == target) return source;
    return record_ops_pass(run, target, "pad", {source}, {.edge = edge, .a = {}, .b = {}}, {},
                           &PassLoops::pad);
}

Result<PassImage, EffectError> reduce_region(PassContext& run, const PassImage& source,
                                             const PixelRect& target, int32_t factor_x, int32_t factor_y,
                                             EdgeRule edge) {
    return record_ops_pass(run, target, "reduce", {source},
                           {.edge = edge, .a = {float(factor_x), float(factor_y)}, .b = {}}, {},
                           &PassLoops::reduce);
}

Result<PassImage, EffectError> enlarge_region(PassContext& run, const PassImage& source,
                                              const PixelRect& target, int32_t factor_x, int32_t factor_y) {
    return record_ops_pass(run, target, "enlarge", {source},
                           {.a = {float(factor_x), float(factor_y)}, .b = {}}, {}, &PassLoops::enlarge);
}

Result<PassImage, EffectError> blur_with(PassContext& run, const PassImage& source, const PixelRect& target,
                                         EdgeRule edge, AxisBlur along_x, AxisBlur along_y) {
    // None of the picture is needed, as everything visible lies elsewhere.
    if (target.empty()) return record_effect_draws(run, {target.x, target.y, 1, 1}, {});
    // Only the check matters, not the grown rectangle: everything read around the target must fit
    // into 32-bit coordinates, since make_rect narrows the spans without checking. It also has to
    // come before the weights are moved.
    TRY(grow(target, blur_reads_around(along_x), blur_reads_around(along_y), "흐림 범위가 너무 크다"));
    const BlurAxis x = {columns(source.rect), columns(target), along_x.factor, std::move(along_x.weights)};
    const BlurAxis y = {rows(source.rect), rows(target), along_y.factor, std::move(along_y.weights)};
    // Happens with transparent edges if the picture is out of reach, as the other rules leave
    // something to read.
    if (make_rect(x.read(edge), y.read(edge)).empty()) return record_effect_draws(run, target, {});
    if (x.factor == 1 && y.factor == 1) return blur_direct(run, source, x, y, edge);
    return blur_reduced(run, source, x, y, edge);
}

Result<PassImage, EffectError> blur_region(PassContext& run, const PassImage& source, const PixelRect& target,
                                           BlurKernel kernel, EdgeRule edge, double size_x, double size_y) {
    return blur_with(run, source, target, edge, plan_axis(kernel, size_x), plan_axis(kernel, size_y));
}

double blur_reads_around(const AxisBlur& blur) {
    // A reduced blur reads two reduced texels more than its reach: one for enlarging, and up to
    // one for rounding outwards to the grid. A Gaussian of 60 has reach 23 and factor 8, which
    // makes 200.
    const double reach = blur.weights.empty() ? 0 : double(blur.weights.size()) - 1;
    // Includes the other reduced texels that are read.
    return blur.factor == 1 ? reach : (reach + 2) * blur.factor;
}

double blur_reads_around(BlurKernel kernel, double size) {
    return blur_reads_around(plan_axis(kernel, size));
}

PixelRect blur_reads(const PixelRect& source, const PixelRect& target, BlurKernel kernel, EdgeRule edge,
                     double size_x, double size_y) {
    const auto read = [&](Span of_source, Span of_target, double size) {
        const AxisBlur blur = plan_axis(kernel, size);
        const Span span = BlurAxis{of_source, of_target, blur.factor, blur.weights}.read(edge);
        // Reduced texel i covers i * factor up to (i + 1) * factor, so scaling both ends gives the
        // full texels behind the span.
        const Span texels = {span.begin * blur.factor, span.end * blur.factor};
        return edge == EdgeRule::Clamp ? texels.clamped(of_source) : texels.cut(of_source);
    };
    const PixelRect rect =
        make_rect(read(columns(source), columns(target), size_x), read(rows(source), rows(target), size_y));
    return rect.empty() ? PixelRect{source.x, source.y, 1, 1} : rect;
}

}  // namespace stage
