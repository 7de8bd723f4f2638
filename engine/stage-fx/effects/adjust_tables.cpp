/*
 * Builds float tables that stand in for powers, roots and fitted curves. The encoding and exposure
 * tables are sampled at the float positions of `append_log_table`, so one way of looking up fits
 * them all. The tone tables are sampled in even steps of lightness, from curves through measured
 * knots. Each builder puts its tables one after another into a single vector, so their order and
 * lengths are part of the format. Strengths of exposure and tone beyond 1 count as 1.
 */
#include "stage-fx/effects/adjust_tables.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <span>

#include "stage-core/pixels.h"

namespace stage {
namespace {

constexpr double display_gamma = 2.2;
constexpr int tone_steps = 4096;

// NaN and infinities are stored as 0. The range of other values is left to the callers.
void append(std::vector<float>& table, double value) {
    table.push_back(std::isfinite(value) ? float(value) : 0);
}

template <class Function>
void append_log_table(std::vector<float>& table, Function&& function) {
    // Zero needs an entry of its own, because the steps below start at a positive float.
    append(table, function(0.0));
    // Adding to bit 16 steps through the top 7 bits of the mantissa and carries into the exponent.
    // For example, i = 4096 raises the exponent by 32 and gives 1.0, and the last one, i = 4224,
    // gives 2.0.
    for (uint32_t i = 0; i + 1 < log_table_size; ++i)
        append(table, function(double(std::bit_cast<float>(log_table_first_bits + (i << 16)))));
}

std::vector<float> build_encoding_tables(bool gamma) {
    std::vector<float> table;
    append_log_table(table, [&](double x) {
        // The positions go on to 2, but from 1 upwards the result stays that of 1. The way back
        // below does the same.
        x = std::min(x, 1.0);
        return std::pow(gamma ? x : linear_to_srgb(x), display_gamma);
    });
    append_log_table(table, [&](double x) {
        x = std::pow(std::min(x, 1.0), 1 / display_gamma);
        return gamma ? x : srgb_to_linear(x);
    });
    append_log_table(table, [](double x) { return std::cbrt(x); });
    return table;
}

// A curve through points that never changes direction between them.
struct MonotoneCurve {
    // These only refer to the caller's arrays, which must outlive the curve.
    std::span<const double> x, y;
    std::vector<double> slopes;

    // Needs at least two points with rising x, since the secants divide by the distance between
    // neighbours.
    MonotoneCurve(std::span<const double> x, std::span<const double> y) : x(x), y(y), slopes(x.size()) {
        const size_t last = x.size() - 1;
        const auto secant = [&](size_t i) { return (y[i + 1] - y[i]) / (x[i + 1] - x[i]); };
        slopes.front() = secant(0);
        slopes.back() = secant(last - 1);
        for (size_t i = 1; i < last; ++i) {
            const double before = secant(i - 1), after = secant(i);
            const double h0 = x[i] - x[i - 1], h1 = x[i + 1] - x[i];
            const double w1 = h0 + 2 * h1, w2 = 2 * h0 + h1;
            // A weighted harmonic mean stays close to the flatter side: with even spacing, secants
            // of 1 and 3 give 1.5, not 2. At a peak, a valley or a flat piece the slope stays 0,
            // which keeps the curve from overshooting its points.
            if (before * after > 0) slopes[i] = (w1 + w2) / (w1 / before + w2 / after);
        }
    }

    double operator()(double at) const {
        // Outside the points the curve goes on as a straight line with the slope of its end.
        if (at < x.front()) return y.front() + (at - x.front()) * slopes.front();
        if (at > x.back()) return y.back() + (at - x.back()) * slopes.back();
        size_t i = 0;
        while (at > x[i + 1]) ++i;
        const double h = x[i + 1] - x[i], u = (at - x[i]) / h;
        // A cubic Hermite segment. The slopes are per unit of x while u runs from 0 to 1, hence
        // the factor h.
        return (2 * u * u * u - 3 * u * u + 1) * y[i] + h * (u * u * u - 2 * u * u + u) * slopes[i] +
               (3 * u * u - 2 * u * u * u) * y[i + 1] + h * (u * u * u - u * u) * slopes[i + 1];
    }
};

constexpr double lightness_knots[] = {-16, 11.6026, 30.3552, 46.1977, 61.0644, 74.5832, 87.7499, 100};
constexpr double chroma_knots[] = {-16, 20, 40, 50, 60, 70, 80, 90, 100};

// The effect at full strength, measured at the knots.
struct ToneCurves {
    std::array<double, 8> lightness;
    std::array<double, 9> chroma;
    double vivid;  // the chroma at which a colour changes half as much; 0: all change the same
};
constexpr ToneCurves tone_curves[3][2] = {
    // for each tone: first more, then less
    {{{-11.5378, 8.1482, 22.6637, 43.6681, 67.1712, 82.1354, 91.5463, 100}, {1, 1, 1, 1, 1, 1, 1, 1, 1}, 0},
     {{-0.0782, 20.6548, 34.9314, 47.0326, 58.3372, 68.6723, 78.5665, 88.0971},
      {1, 1, 1, 1, 1, 1, 1, 1, 1},
      0}},
    {{{-16, 11.6026, 30.3552, 46.1977, 65.6602, 85.3075, 95.6331, 100},
      {0.9977, 1.001, 1.001, 1.0511, 0.987, 0.8242, 0.469, 0.3525, 0.2272},
      0},
     {{-16, 11.6026, 30.3552, 46.1977, 56.3667, 60.677, 70.1637, 96.9833},
      {1.0003, 1.0003, 1.0267, 0.9899, 1.0464, 1.0277, 1.2973, 1.2973, 3.5819},
      82.56}},
    {{{-16, 18.0857, 38.0472, 49.9238, 61.0644, 74.5832, 87.7499, 100},
      {1.3122, 1.1944, 1.071, 1.0139, 1.0446, 0.9986, 1.0032, 1.0002, 1.0002},
      0},
     {{-16, 6.3526, 23.16, 42.3887, 61.0644, 74.5832, 87.7499, 100},
      {0.7653, 0.8388, 0.9415, 0.9845, 1.0397, 1.0014, 1.0014, 1.0001, 1.0001},
      0}},
};

}  // namespace

const std::vector<float>& encoding_tables(std::string_view space) {
    // Both sets are built on the first call and kept, so the returned reference stays valid.
    static const std::vector<float> linear = build_encoding_tables(false),
                                    gamma = build_encoding_tables(true);
    return space == "gamma" ? gamma : linear;
}

std::vector<float> build_exposure_tables(double exposure) {
    // Fitted to measurements of what a full step up or down does to greys and colours.
    struct Fit {
        double gain, bend, color;
    };
    constexpr Fit up = {91.774784, 0.99751973, 0.95234376}, down = {0.0105634, 0.92958447, 0.42973619};
    const Fit& fit = exposure > 0 ? up : down;
    const double amount = std::min(std::abs(exposure), 1.0);
    // A power makes steps multiply: half a step up has a gain of about 9.58, the root of 91.77. At
    // exposure 0 the gain is 1, the bend 0 and the colour exponent 1, so nothing changes.
    const double gain = std::pow(fit.gain, amount), bend = fit.bend * (gain - 1),
                 color = 1 + (fit.color - 1) * amount;
    const auto brightness = [&](double y) { return gain * y / (1 + bend * y); };
    std::vector<float> tables;
    append_log_table(tables, brightness);
    append_log_table(tables, [&](double y) {
        // The ratio below would be 0 / 0 here. Both the slope and the ratio approach the gain near
        // 0.
        if (y == 0) return gain;
        // The derivative of `brightness`. The result is a geometric mix of it and the plain ratio
        // of new to old brightness, weighted by `color`.
        const double slope = gain / ((1 + bend * y) * (1 + bend * y));
        return std::pow(slope, color) * std::pow(brightness(y) / y, 1 - color);
    });
    return tables;
}

std::vector<float> build_tone_tables(Tone tone, double amount) {
    // An amount of 0 picks the first curves, but `part` is then 0 and both tables leave colours as
    // they are.
    const ToneCurves& curves = tone_curves[int(tone)][amount < 0];
    const double part = std::min(std::abs(amount), 1.0);
    std::vector<float> tables = {curves.vivid > 0 ? float(1 / (curves.vivid * curves.vivid)) : 0};
    // On this scale, i / tone_steps is the cube root of the brightness, so the even steps fit a
    // lookup by cube root.
    const auto lightness = [](int i) { return -16 + 116.0 * i / tone_steps; };
    const MonotoneCurve light(lightness_knots, curves.lightness), chroma(chroma_knots, curves.chroma);
    for (int i = 0; i <= tone_steps; ++i)
        append(tables, lightness(i) + part * (light(lightness(i)) - lightness(i)));
    for (int i = 0; i <= tone_steps; ++i) append(tables, 1 + part * (chroma(lightness(i)) - 1));
    return tables;
}

}  // namespace stage
