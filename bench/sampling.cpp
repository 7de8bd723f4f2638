// link: stage-anim
// Measures sampling an animated number for each kind of interpolation, and how much faster the many channels
// of a frame are on all cores.
#include <random>

#include "base/parallel.h"
#include "best_time.h"
#include "stage-anim/expr/expr.h"
#include "stage-anim/sample/checked.h"

using namespace stage;

namespace {

// The first key stands at 0 and each gap is at least 0.05, so the times strictly rise. The
// generator comes by reference, so every call goes on in the same random sequence and gets other
// keys.
std::vector<Key> make_keys(size_t count, const Interp& interp, std::mt19937& random) {
    std::uniform_real_distribution<double> value(-100, 100), gap(0.05, 0.2);
    std::vector<Key> keys(count);
    double time = 0;
    for (Key& key : keys) {
        key.time = time;
        key.value = value(random);
        key.interp = interp;
        time += gap(random);
    }
    return keys;
}

// Unwraps the result and then the value in it without a check, so the channel must give a number
// at this time.
double number_at(const CheckedChannel& channel, double time) {
    return std::get<double>(**sample_channel_checked(channel, time));
}

}  // namespace

int main() {
    const PropDef def{
        .name = "x", .kind = ValueKind::Number, .default_value = 0.0, .range = PropRange{-1000, 1000}};
    std::mt19937 random(7);
    double sum = 0;

    const std::pair<const char*, Interp> kinds[] = {
        {"linear", interp::Linear{}},
        {"smooth", interp::Smooth{}},
        {"bezier", interp::Bezier{0.9, 0, 0.1, 1}},
        {"value_curve", interp::ValueCurve{0.3, 5, 0.6, -5}},
        {"elastic", interp::Elastic{1, 0.3, Ease::Out}},
        {"spring", interp::Spring{1, 100, 10, 0}},
    };
    // The 65,536 times are drawn before each measurement, so that making random numbers isn't
    // timed.
    std::vector<double> times(1 << 16);
    // Turns the time of a whole pass into that of one sample: 6.5536 ms over 65,536 times are 100
    // ns.
    const auto nanoseconds = [&](double milliseconds) { return milliseconds * 1e6 / double(times.size()); };
    for (const auto& [name, interp] : kinds) {
        std::vector<Key> keys = make_keys(1000, interp, random);
        CheckedChannel channel = *new_checked_channel(keys, def);
        std::uniform_real_distribution<double> any(0, keys.back().time);
        for (double& time : times) time = any(random);
        double spent = best_time([&] {
            for (double time : times) sum += number_at(channel, time);
            return false;
        });
        std::printf("1,000 keys, %-12s %6.1f ns a sample\n", name, nanoseconds(spent));
    }

    std::vector<std::vector<Key>> all_keys;
    // Only the first four kinds take turns here, without elastic and spring. Eight keys have seven
    // gaps of at least 0.05, so the last key is at 0.35 or later and the sample at 0.3 falls
    // between keys.
    for (int i = 0; i < 10000; ++i) all_keys.push_back(make_keys(8, kinds[i % 4].second, random));
    std::vector<CheckedChannel> channels;
    for (const auto& keys : all_keys) channels.push_back(*new_checked_channel(keys, def));
    std::vector<double> values(channels.size());
    for (size_t threads : {size_t(1), size_t(0)}) {
        set_parallel_threads(threads);
        double spent = best_time([&] {
            parallel_ranges(channels.size(), 256, [&](size_t begin, size_t end) {
                // Each range writes only its own elements of a vector that already has its full
                // size, so the threads need no lock.
                for (size_t i = begin; i < end; ++i) values[i] = number_at(channels[i], 0.3);
            });
            return false;
        });
        std::printf("10,000 channels, %zu threads: %.3f ms a frame\n", parallel_threads(), spent);
    }

    AnimExpr expr = *parse_anim_expr("value + 20 * sin(2 * pi * t) * (t < 1 ? 0 : lerp(0, 100, t - 1))");
    double spent = best_time([&] {
        // The times are still those of the last kind above. An evaluation that fails adds 0.
        for (double time : times) sum += eval_anim_expr(expr, {.t = time, .fps = 30, .value = 1}).value_or(0);
        return false;
    });
    std::printf("an expression of %zu nodes: %.1f ns\n", expr.nodes.size(), nanoseconds(spent));
    return sum == 0.5;  // uses the sum, so that the compiler can't leave anything out
}
