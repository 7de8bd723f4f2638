/*
 * Blurs a picture with a box, applied up to 50 times. Planning works out the size of the result
 * and how far the blur reads, or lets the picture through if neither axis has a radius. Recording
 * then draws inside the planned rectangle. Both steps derive their kernels from the same settings,
 * so they agree about the reach.
 */
#include <algorithm>
#include <cmath>

#include "stage-fx/effects/blur_settings.h"
#include "stage-fx/effects/effects.h"

namespace stage {
namespace {

constexpr double longest_reach = 40;  // for a kernel, in texels of its grid

struct Settings {
    Point radius;
    int iterations;
    EdgeRule edge;
};

Settings read_settings(const EffectParams& params, const EffectContext& context) {
    // Rounds halves up, so 2.5 iterations run as 3.
    return {along_dimensions(params.text("dimensions"), params.number("blur_radius") * context.scale),
            int(std::clamp(std::floor(params.number("iterations") + 0.5), 1.0, 50.0)),
            read_repeat_edge(params)};
}

// A box whose outermost texels may count only partly.
std::vector<double> build_box(double radius) {
    const double whole = std::floor(radius), part = radius - whole;
    std::vector<double> box(2 * size_t(std::ceil(radius)) + 1, 1);
    // A radius of 1.5 gives 0.5, 1, 1, 1, 0.5, so the sum stays at twice the radius plus one.
    if (part > 0) box.front() = box.back() = part;
    return box;
}

std::vector<double> convolve(const std::vector<double>& a, const std::vector<double>& b) {
    std::vector<double> sums(a.size() + b.size() - 1);
    for (size_t i = 0; i < a.size(); ++i)
        for (size_t k = 0; k < b.size(); ++k) sums[i + k] += a[i] * b[k];
    return sums;
}

// Combines all iterations into one kernel.
AxisBlur plan_axis(double radius, int iterations) {
    if (!(radius > 0)) return {};
    // Each iteration widens the kernel by another radius, so their product decides how coarse the
    // grid must be.
    const int halvings = count_halvings(radius * iterations, longest_reach);
    const std::vector<double> box = build_box(std::ldexp(radius, -halvings));
    std::vector<double> kernel = {1};
    for (int i = 0; i < iterations; ++i) kernel = convolve(kernel, box);

    double sum = 0;
    for (double weight : kernel) sum += weight;
    AxisBlur blur{.factor = 1 << halvings};
    // The kernel is symmetric and has an odd length, so the middle weight and those after it
    // describe it. Dividing by the sum keeps the brightness.
    for (size_t i = kernel.size() / 2; i < kernel.size(); ++i) blur.weights.push_back(float(kernel[i] / sum));
    return blur;
}

Result<EffectPlan, EffectError> plan(const EffectParams& params, const PixelRect& input,
                                     const EffectContext& context) {
    const auto [radius, iterations, edge] = read_settings(params, context);
    if (!(radius.x > 0 || radius.y > 0)) return EffectPlan{.output = input, .pass_through = true};
    const double reads = std::max(blur_reads_around(plan_axis(radius.x, iterations)),
                                  blur_reads_around(plan_axis(radius.y, iterations)));
    if (edge == EdgeRule::Clamp) return EffectPlan{.output = input, .reads = reads};
    // Grows by whole texels for each iteration: a radius of 5.5 and 3 iterations need 3 * 6 = 18.
    return EffectPlan{.output = TRY(grow(input, iterations * std::ceil(radius.x),
                                         iterations * std::ceil(radius.y), "결과 사각형이 너무 크다")),
                      .reads = reads};
}

Result<PassImage, EffectError> record(PassContext& run, const PassImage& input, const EffectParams& params,
                                      const EffectPlan& plan) {
    const auto [radius, iterations, edge] = read_settings(params, run.context);
    return blur_with(run, input, plan.output, edge, plan_axis(radius.x, iterations),
                     plan_axis(radius.y, iterations));
}

}  // namespace

const BuiltinEffect box_blur_effect = {"box_blur", plan, record};

}  // namespace stage
