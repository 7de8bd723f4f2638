// Compares the times of two things within one run, since other work on the machine slows down both.
#pragma once

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>

// Runs the work once and keeps the shorter time, in milliseconds.
template <class Work>
void keep_best(double& best, Work&& work) {
    auto start = std::chrono::steady_clock::now();
    work();
    auto end = std::chrono::steady_clock::now();
    best = std::min(best, std::chrono::duration<double, std::milli>(end - start).count());
}

// Returns the best time of several runs. `work` returns true if it failed.
template <class Work>
double best_time(Work&& work) {
    double best = 1e9;
    for (int i = 0; i < 15; ++i) {
        keep_best(best, [&] {
            if (work()) std::abort();
        });
    }
    return best;
}

// Prints a time, and returns whether it is at most the given multiple of the other one.
inline bool compare(const char* name, double time, double most, double other) {
    std::printf("%s: %.1f ms, %.2f times (at most %.0f)\n", name, time, time / other, most);
    return time <= most * other;
}
