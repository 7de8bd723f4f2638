// link: curve benchmark::benchmark
// Flattens and strokes 1,000 long curves, compared with a plain recursive flattener.
#include <benchmark/benchmark.h>

#include <random>

#include "curve/stroke/stroker.h"

namespace {

using namespace stage;

// Shared by the benchmarks here, so that their times and point counts can be compared.
constexpr double tolerance = 0.1;

// The fixed seed gives each benchmark the same 1,000 paths. A path has a start and ten cubics of
// three points each, 31 points in all.
std::vector<Path> long_curves() {
    std::mt19937 random(1);
    std::uniform_real_distribution<double> place(0, 1000);
    std::vector<Path> paths(1000);
    for (Path& path : paths) {
        path.move_to({place(random), place(random)});
        // Each curve continues in the direction of the last one.
        Point handle{place(random) / 5, place(random) / 5};
        for (int i = 0; i < 10; ++i) {
            const Point from = path.points.back(), to{place(random), place(random)};
            // Lies between -250 and 250 on each axis. It is subtracted from the end point here and
            // added to it for the next curve, so the two handles lie on one line through the joint
            // and the path has no corner there.
            const Point next{place(random) / 2 - 250, place(random) / 2 - 250};
            path.cubic_to(from + handle, to - next, to);
            handle = next;
        }
    }
    return paths;
}

// Appends the end of each flat piece but not the start of the curve, so neighbouring curves don't
// repeat their shared point.
void flatten_recursively(const Point* p, std::vector<Point>& out) {
    const Point a = p[0] - p[1] * 2 + p[2], b = p[1] - p[2] * 2 + p[3];
    // A cubic strays from its chord by at most 3/4 of the larger of these two differences, so they
    // may be up to 4/3 of the tolerance, squared here to save a root. Each halving cuts them to a
    // quarter or less: from 100, five levels reach 0.098, below the limit of 0.133.
    if (std::max(dot(a, a), dot(b, b)) <= tolerance * tolerance * 16 / 9) return out.push_back(p[3]);
    const Point ab = lerp(p[0], p[1], 0.5), bc = lerp(p[1], p[2], 0.5), cd = lerp(p[2], p[3], 0.5);
    const Point abc = lerp(ab, bc, 0.5), bcd = lerp(bc, cd, 0.5), middle = lerp(abc, bcd, 0.5);
    const Point left[] = {p[0], ab, abc, middle}, right[] = {middle, bcd, cd, p[3]};
    // The left half goes first to keep the points in order along the curve.
    flatten_recursively(left, out);
    flatten_recursively(right, out);
}

void recursive_flattening(benchmark::State& state) {
    const auto paths = long_curves();
    // Kept across iterations, since clearing a vector keeps its memory and later passes needn't
    // allocate again.
    std::vector<Point> out;
    for (auto _ : state) {
        out.clear();
        for (const Path& path : paths)
            for (size_t i = 0; i + 3 < path.points.size(); i += 3) flatten_recursively(&path.points[i], out);
    }
    state.counters["points"] = double(out.size());
}

template <class Body>
void run(benchmark::State& state, const Body& body) {
    const auto paths = long_curves();
    Polylines out;
    for (auto _ : state) {
        out.clear();
        for (const Path& path : paths) body(path, out);
    }
    // Counts the last pass alone, as each pass starts by clearing the output.
    state.counters["points"] = double(out.points.size());
}

void flattening(benchmark::State& state) {
    run(state, [](const Path& path, Polylines& out) { flatten_path(path, {}, tolerance, out); });
}

void flattening_with_few_lines(benchmark::State& state) {
    run(state,
        [](const Path& path, Polylines& out) { out.append(*flatten_path_checked(path, tolerance), false); });
}

void stroking(benchmark::State& state) {
    StrokeStyle style;
    style.width = 6;
    style.join = Join::Round;
    style.cap = Cap::Round;
    // The argument is 0 or 1, from the two Arg calls below, and turns the dashes on.
    if (state.range(0)) style.dashes = {20, 10};
    run(state, [&](const Path& path, Polylines& out) { stroke_path(path, style, {}, tolerance, out); });
}

BENCHMARK(recursive_flattening)->Unit(benchmark::kMillisecond);
BENCHMARK(flattening)->Unit(benchmark::kMillisecond);
BENCHMARK(flattening_with_few_lines)->Unit(benchmark::kMillisecond);
BENCHMARK(stroking)->ArgName("dashed")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
