/*
 * Holds the table of functions that expressions can call, with the argument counts each accepts
 * and the code that computes it. The parser looks a name up once and stores the row's number in
 * the node, and the evaluator uses that number to call the function. Functions get their arguments
 * as a plain array and do not check the count, relying on the parser for that. The random ones mix
 * the seed and the number of the call into a hash, so they repeat exactly for equal input.
 */
#include "stage-anim/expr/functions.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <iterator>
#include <numbers>
#include <numeric>

#include "base/message.h"
#include "stage-anim/curve/bezier_time.h"
#include "stage-anim/expr/noise.h"
#include "stage-anim/sample/blend.h"

namespace stage {
namespace {

using Call = const ExprCall&;

constexpr double max_octaves = 10;

// (x, from, to) eases while x goes from 0 to 1, (x, x0, x1, from, to) while it goes from x0 to x1.
template <class Curve>
double eased(Call call, Curve curve) {
    const double* a = call.args;
    double u = a[0];
    if (call.count == 5) {
        // linear(3, 2, 4, 0, 10) gives u = (3 - 2) / (4 - 2) = 0.5 and so 5. If x0 equals x1, the
        // division would be by zero, so the ease becomes a step: 0 before that point, 1 from it
        // on.
        u = a[1] == a[2] ? (a[0] < a[1] ? 0 : 1) : (a[0] - a[1]) / (a[2] - a[1]);
    }
    // Both forms end with from and to, so these are counted from the back. Clamping holds the end
    // values outside the range.
    return blend(a[call.count - 2], a[call.count - 1], curve(std::clamp(u, 0.0, 1.0)));
}

template <int X1, int X2>  // in hundredths
double eased_by_curve(Call call) {
    return eased(call, [](double u) {
        // The ends are returned exactly, without going through the solver.
        if (u <= 0 || u >= 1) return u <= 0 ? 0.0 : 1.0;
        return bezier_unit(0, 1, solve_bezier_x(X1 / 100.0, X2 / 100.0, u));
    });
}

double sign(double a) {
    // Zero, -0 and NaN come back as they are.
    return a < 0 ? -1 : a > 0 ? 1 : a;
}

// std::fmin and std::fmax would ignore NaN.
double fold(Call call, double (*join)(double, double)) {
    // Starts from the first argument, so there must be at least one. As NaN is skipped, min(1,
    // NaN, 3) is 1.
    return std::accumulate(call.args + 1, call.args + call.count, call.args[0], join);
}

double random(Call call) {
    // noise and wiggle leave the low 16 bits of this word at zero, so 0xffff keeps random from
    // sharing their hashes even with an equal call number.
    double unit = hash_unit(std::bit_cast<uint64_t>(call.args[0]), (call.site << 32) + 0xffff, call.seed);
    return call.count == 3 ? blend(call.args[1], call.args[2], unit) : unit;
}

// wiggle(frequency, amplitude, octaves = 1, gain = 0.5)
double wiggle(Call call) {
    const double* a = call.args;
    double octaves = call.count > 2 ? a[2] : 1, gain = call.count > 3 ? a[3] : 0.5;
    // Written as a negation so that NaN is refused too; the loop below converts the number to an
    // integer, which is undefined for NaN.
    if (!(octaves >= 1 && octaves <= max_octaves && octaves == std::floor(octaves))) {
        std::string text = fill("wiggle 옥타브 {}: 1~{}의 정수", octaves, max_octaves);
        if (!call.error) call.error = MotionError{MotionError::Limit{text}};
        return 0;
    }
    double sum = 0, weight = 1, x = a[0] * call.t;
    for (uint64_t i = 0; i < uint64_t(octaves); ++i, weight *= gain, x *= 2) {
        // Each octave has its own word, and so its own curve, at twice the frequency and `gain`
        // times the weight of the one before.
        sum += weight * gradient_noise(call.seed, call.site << 32 | i << 16, x);
    }
    return a[1] * sum;
}

constexpr uint16_t takes(int count) {
    // takes(3) | takes(5) is 0b101000: bits 3 and 5 are set.
    return uint16_t(1 << count);
}
// The highest count has to stay within max_expr_args, the size of the evaluator's array.
constexpr uint16_t two_to_eight = 0b111111100;

// Row numbers are stored in one byte, which limits the table to 256 rows. A function that uses
// `site` needs the final true, or the parser would not count its calls and several could draw the
// same numbers.
constexpr ExprFunction functions[] = {
    {"linear", takes(3) | takes(5), [](Call c) { return eased(c, [](double u) { return u; }); }},
    {"ease", takes(3) | takes(5), eased_by_curve<42, 58>},
    {"ease_in", takes(3) | takes(5), eased_by_curve<42, 100>},
    {"ease_out", takes(3) | takes(5), eased_by_curve<0, 58>},
    {"sin", takes(1), [](Call c) { return std::sin(c.args[0]); }},
    {"cos", takes(1), [](Call c) { return std::cos(c.args[0]); }},
    {"tan", takes(1), [](Call c) { return std::tan(c.args[0]); }},
    {"asin", takes(1), [](Call c) { return std::asin(c.args[0]); }},
    {"acos", takes(1), [](Call c) { return std::acos(c.args[0]); }},
    {"atan", takes(1), [](Call c) { return std::atan(c.args[0]); }},
    {"sqrt", takes(1), [](Call c) { return std::sqrt(c.args[0]); }},
    {"abs", takes(1), [](Call c) { return std::abs(c.args[0]); }},
    {"floor", takes(1), [](Call c) { return std::floor(c.args[0]); }},
    {"ceil", takes(1), [](Call c) { return std::ceil(c.args[0]); }},
    {"round", takes(1), [](Call c) { return std::round(c.args[0]); }},
    {"sign", takes(1), [](Call c) { return sign(c.args[0]); }},
    {"exp", takes(1), [](Call c) { return std::exp(c.args[0]); }},
    {"ln", takes(1), [](Call c) { return std::log(c.args[0]); }},
    {"log10", takes(1), [](Call c) { return std::log10(c.args[0]); }},
    {"deg", takes(1), [](Call c) { return c.args[0] * (180 / std::numbers::pi); }},
    {"rad", takes(1), [](Call c) { return c.args[0] * (std::numbers::pi / 180); }},
    {"noise", takes(1), [](Call c) { return gradient_noise(c.seed, c.site << 32, c.args[0]); }, true},
    {"atan2", takes(2), [](Call c) { return std::atan2(c.args[0], c.args[1]); }},
    {"pow", takes(2), [](Call c) { return std::pow(c.args[0], c.args[1]); }},
    {"mod", takes(2), [](Call c) { return c.args[0] - c.args[1] * std::floor(c.args[0] / c.args[1]); }},
    {"clamp", takes(3), [](Call c) { return std::fmin(std::fmax(c.args[0], c.args[1]), c.args[2]); }},
    {"lerp", takes(3), [](Call c) { return blend(c.args[0], c.args[1], c.args[2]); }},
    {"min", two_to_eight, [](Call c) { return fold(c, std::fmin); }},
    {"max", two_to_eight, [](Call c) { return fold(c, std::fmax); }},
    {"wiggle", takes(2) | takes(3) | takes(4), wiggle, true},
    {"random", takes(1) | takes(3), random, true},
};

}  // namespace

std::optional<uint8_t> find_expr_function(std::string_view name) {
    const ExprFunction* row = std::ranges::find(functions, name, &ExprFunction::name);
    return row == std::end(functions) ? std::nullopt : std::optional(uint8_t(row - functions));
}

const ExprFunction& expr_function(uint8_t row) {
    // The row is not checked, so it must come from find_expr_function().
    return functions[row];
}

}  // namespace stage
